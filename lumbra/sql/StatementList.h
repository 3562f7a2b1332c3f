#pragma once

#include <QStringList>

/// The statements of a script, as stretches of its text: a dump of millions of them is not copied.
/// A value that is cheap to copy and keeps the text alive. Iterating gives views, which last as long as the list;
/// asking by index gives a string of its own.
class TStatementList {
public:
    using value_type = QStringView;
    using const_iterator = QList<QStringView>::const_iterator;

    TStatementList() = default;
    /// The whole text as one statement.
    explicit TStatementList(const QString& statement) : TStatementList(statement, {statement}) {}
    /// The pieces must lie in the buffer of `script`.
    TStatementList(const QString& script, QList<QStringView> pieces) : FScript(script), FPieces(std::move(pieces)) {}

    const QString& GetScript() const { return FScript; }

    qsizetype size() const { return FPieces.size(); }
    bool isEmpty() const { return FPieces.isEmpty(); }
    const_iterator begin() const { return FPieces.begin(); }
    const_iterator end() const { return FPieces.end(); }

    /// Empty for an index outside the list.
    QString value(qsizetype index) const
    {
        const QStringView piece = FPieces.value(index);
        return piece.size() == FScript.size() ? FScript : piece.toString();
    }

    template <class Predicate>
    void removeIf(Predicate isUnwanted)
    {
        FPieces.removeIf(isUnwanted);
    }

    QStringList ToStringList() const
    {
        QStringList statements;
        statements.reserve(size());
        for (const QStringView piece : FPieces)
            statements.append(piece.toString());
        return statements;
    }

private:
    /// Never changed, and so never moved to another buffer.
    QString FScript;
    QList<QStringView> FPieces;
};
