#pragma once

class QMenu;

/// A typed letter then goes to the menu's next entry that begins with it, and chooses the entry if no other does.
/// Captions are shared with buttons and hints, and so have no accelerators of their own.
void ChooseByFirstLetter(QMenu& menu);
