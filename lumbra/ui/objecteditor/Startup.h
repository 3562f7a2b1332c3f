#pragma once

class TStartup;

/// Registers the descriptors and the property editors, and makes TVclObjectEditor the program's object editor.
/// It opens no window and needs no display. Comes before the view models of other rooms are registered.
void StartObjectEditor(TStartup& startup);
