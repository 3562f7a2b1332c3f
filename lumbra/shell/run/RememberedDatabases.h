#pragma once

// The open databases from one run to the next, as the settings keep them.

class TLumbraMainViewModel;

/// A file that is gone is passed over; a failure goes to the program's exception handler, and the next one follows.
void RestoreDbCache(TLumbraMainViewModel& main);
/// Keys only if the user wants them remembered. Also forgets the chosen columns of tables that are gone.
void SaveDbCache(TLumbraMainViewModel& main);
