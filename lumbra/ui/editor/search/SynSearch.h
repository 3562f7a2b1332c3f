#pragma once

#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/ui/editor/search/ConfirmReplace.h"

struct TSearchRequest;

struct TTextSearchOptions {
    bool gbSearchBackwards = false;
    bool gbSearchCaseSensitive = false;
    bool gbSearchFromCaret = false;
    bool gbSearchSelectionOnly = false;
    bool gbSearchWholeWords = false;
    bool gbSearchRegex = false;
    QString gsSearchText = {};
    QString gsSearchTextHistory = {};
    QString gsReplaceText = {};
    QString gsReplaceTextHistory = {};
};

enum class TSearchPurpose { Find, Replace };
enum class TSearchDirection { Forward, Backward };

/// Find and replace for all editors of the program: it shows the dialogs and remembers what was
/// entered until the program ends. A regular expression that cannot be used raises `ESynEditError`.
/// Main thread only.
class TSynSearch : public TObject {
    Q_OBJECT
public:
    TTextSearchOptions SearchOptions;

    void ShowSearchReplaceDialog(TCustomSynEdit& editor, TSearchPurpose purpose);
    /// With the remembered options; a warning says when there is no match.
    void DoSearchReplaceText(TCustomSynEdit& editor, TSearchPurpose purpose, TSearchDirection direction);
    /// For an editor's `OnReplaceText`: asks the user. Without it, all matches are replaced unasked.
    void SynEditorReplaceText(QObject* sender, const TReplaceQuestion& question, TSynReplaceAction& action);

private:
    /// How the last search left its editor. As long as that is still so, the selection is the
    /// search's and not the user's.
    struct TLastSearch {
        QPointer<TCustomSynEdit> Editor;
        qint64 Revision = 0;
        TSelection Selection;
        /// What "Selected text only" meant then.
        std::optional<TSelection> Range;
    };

    TSearchRequest RequestFor(const TCustomSynEdit& editor, TSearchPurpose purpose, TSearchDirection direction) const;

    TLastSearch FLastSearch;
    /// A child of the editor, from the first question of a search until its end.
    QPointer<TConfirmReplaceDialog> FConfirmReplaceDialog;
};
