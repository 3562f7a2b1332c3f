#pragma once

#include "platform/rtl/Method.h"

#include <QList>
#include <QString>

class TDataSet;
class TField;

struct TSearchOptions {
    bool gbSearchBackwards = false;
    /// Case and whole words count for the plain text only, not for a regular expression.
    bool gbSearchCaseSensitive = false;
    bool gbSearchFromCursor = false;
    bool gbSearchWholeWords = false;
    /// The text is tried as a regular expression first, and then as it stands.
    bool gbSearchRegex = false;
    QString gsSearchText;
    QString gsSearchTextHistory;
    /// Quoted names separated by commas; empty for all of SearchableFields.
    QString gsFieldsText;
    QString gsFieldsTextHistory;
};

enum class TSearchResult { Found, NotFound, Cancelled };

/// The visible fields without the record number: those in which a user can see a match.
QList<TField*> SearchableFields(const TDataSet& dataSet);

/// Finds the next record in which a field contains a text, and keeps the options for the next time.
/// The dataset ends on the match, and otherwise where it stood, also after a failure. An unknown field, an
/// invalid expression and one that is too costly for some value raise. It opens no window. Main thread only.
class TDataSearch {
public:
    TSearchOptions SearchOptions;
    /// After each page of rows: how many have been searched, and a flag that cancels. The handler may let
    /// timers run; a dataset that they close or free ends the search as cancelled.
    TMethodOf<qint64, bool&> OnProgress;

    /// In the direction and from the start that the options name.
    TSearchResult Search(TDataSet& dataSet);
    /// Both begin beside the current record, whatever the options say.
    TSearchResult SearchNext(TDataSet& dataSet);
    TSearchResult SearchPrev(TDataSet& dataSet);

private:
    TSearchResult Search(TDataSet& dataSet, const TSearchOptions& options) const;
};

/// Runs one of the three searches as a command of the user: progress shows, Esc ends it, and a warning says
/// when nothing was found. `RunDataSearch(search, &TDataSearch::SearchNext, dataSet)`.
TSearchResult RunDataSearch(TDataSearch& search, TSearchResult (TDataSearch::*kind)(TDataSet&), TDataSet& dataSet);
