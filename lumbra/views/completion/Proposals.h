#pragma once

#include <QList>
#include <QString>

class ICompletionProposal;
class QObject;

namespace Completion {

/// In the order of the list.
enum class TPriority { Database, Object, Field, Savepoint, Word };

struct TProposalItem {
    bool operator==(const TProposalItem&) const = default;

    TPriority Priority;
    QString Category;
    /// Without quotes: what is shown, and what the typed word is matched against.
    QString Name;
    QString InsertText;
};

/// The statement at the caret, cut around the word that is being typed.
struct TCaretContext {
    static TCaretContext At(QStringView script, qsizetype caret);

    /// The typed word without its opening quote.
    QStringView Input() const;
    /// What stands behind the caret of a name whose quote the word opens, with the closing quote; else empty.
    QStringView RestOfQuotedName() const;

    QString Before;
    /// Up to the caret. It may be a quoted name that is still open.
    QString Word;
    QString After;
    bool InLiteralOrComment = false;
};

/// Everything that may stand in the word's place, sorted and without doubles. The names come from the events of
/// `names`, whose failures are passed on.
QList<TProposalItem> BuildProposals(const TCaretContext& context, const ICompletionProposal& names, QObject* sender);

bool IsWordCharacter(QChar character);

} // namespace Completion
