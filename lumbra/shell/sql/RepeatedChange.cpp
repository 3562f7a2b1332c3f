#include "lumbra/shell/sql/RepeatedChange.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/sql/Tokenizer.h"
#include "lumbra/sqlite/statements/StatementInfo.h"
#include "platform/rtl/Text.h"

#include <QSet>

#include <algorithm>

namespace {

/// From its first word on, and without the semicolon.
QStringView BareStatement(QStringView entry)
{
    const auto first = TTokenScanner(entry).Next();
    const QStringView statement = first ? QStringView(first->Text.begin(), entry.end()) : entry;
    return statement.endsWith(u';') ? statement.chopped(1).trimmed() : statement;
}

/// Of an INSERT, UPDATE, DELETE or DROP TABLE: the first name in it, without that of a schema.
QString TableOf(QStringView statement)
{
    static const QStringList before{"insert", "replace", "update", "delete",   "or",    "abort", "fail",  "ignore",
                                    "into",   "from",    "drop",   "rollback", "table", "if",    "exists"};
    TTokenScanner scanner(statement);
    auto name = scanner.Next();
    while (name && !name->IsQuoted && before.contains(name->Text, Qt::CaseInsensitive))
        name = scanner.Next();
    if (const auto dot = scanner.Next(); dot && dot->TokenType == TTokenType::ttDot)
        name = scanner.Next();
    return name ? LowerCase(UnquoteIdentifier(name->Text.toString())) : QString();
}

} // namespace

bool RepeatsChange(QStringView script, QStringView former)
{
    QSet<QStringView> changes;
    QSet<QStringView> beforeTransaction;
    QSet<QString> madeAnew;
    for (const QStringView entry : SplitScript(script)) {
        const TStatementInfo statement(entry.toString());
        if (statement.Command == scDropTable)
            madeAnew.insert(TableOf(entry));
        else if (statement.ChangesRows() && (madeAnew.isEmpty() || !madeAnew.contains(TableOf(entry))))
            changes.insert(BareStatement(entry));
        else if (statement.Command == scBegin)
            beforeTransaction = changes;
        else if (statement.Command == scRollback && statement.SavepointName.isEmpty())
            changes = beforeTransaction;
    }
    // The former script may be a long dump, which takes its time to split.
    return !changes.isEmpty() && std::ranges::any_of(SplitScript(former), [&](QStringView entry) {
        return changes.contains(BareStatement(entry));
    });
}
