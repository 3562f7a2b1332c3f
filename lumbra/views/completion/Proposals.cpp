#include "lumbra/views/completion/Proposals.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/sql/SQLWords.h"
#include "lumbra/sql/Splitter.h"
#include "lumbra/views/completion/Words.h"
#include "platform/rtl/Text.h"

namespace Completion {

namespace {

using enum TSQLTokenType;

/// Where a comment or a quoted text begins that the text ends in.
std::optional<qsizetype> UnclosedStart(QStringView text)
{
    for (qsizetype at = 0; at < text.size();) {
        const QStringView rest = text.sliced(at);
        qsizetype size = CommentSize(rest);
        if (size == rest.size() && !rest.endsWith(rest.front() == u'-' ? QStringView(u"\n") : QStringView(u"*/")))
            return at;
        if (IsOpeningQuote(rest.front().unicode()) && (size = QuotedSize(rest).value_or(0)) == 0)
            return at;
        at += std::max<qsizetype>(size, 1);
    }
    return std::nullopt;
}

QString QuoteUnlessPlain(const QString& name)
{
    return IsPlainIdentifier(name) && !IsSQLKeyword(name) ? name : QuoteName(name);
}

bool HasType(const TTokens& tokens, qsizetype index, TSQLTokenType type)
{
    return index >= 0 && index < tokens.size() && tokens[index].SQLToken == type;
}

/// As written before the token of that index; empty when none is.
QString SchemaBefore(const TTokens& tokens, qsizetype index)
{
    const bool isQualified = HasType(tokens, index - 2, stDatabaseName) && HasType(tokens, index - 1, stDot);
    return isQualified ? tokens[index - 2].Value : QString();
}

/// Elsewhere in CREATE TABLE the columns are new names.
bool EndsInsideReferences(const TTokens& tokens)
{
    const TTokenTypes openers{stConstraint, stCreateTable, stReferences, stUnique};
    int depth = 0;
    for (auto token = tokens.rbegin(); token != tokens.rend(); ++token) {
        depth += (token->SQLToken == stOpenParen) - (token->SQLToken == stCloseParen);
        if (depth == 1 && openers.Contains(token->SQLToken))
            return token->SQLToken == stReferences;
    }
    return false;
}

/// Qualified and quoted; empty when the word is no alias. The statement may declare it behind the caret.
QString ResolveAlias(const QString& alias, const TCaretContext& context)
{
    const TTokens tokens = Classifier::TSQLParser(context.Before + u'x' + context.After).Tokens();
    for (qsizetype index = 0; index < tokens.size(); ++index) {
        const TSQLToken& token = tokens[index];
        if (token.SQLToken != stTableAlias || (token.Section != stFrom && token.Section != stJoin) ||
            !SameIdentifier(token.Value, alias))
            continue;
        const qsizetype table = index - (HasType(tokens, index - 1, stAs) ? 2 : 1);
        if (HasType(tokens, table, stTableName))
            return QuoteQualifiedName(SchemaBefore(tokens, table), tokens[table].Value);
    }
    return {};
}

/// Of the table that was named last; -1 for none.
qsizetype IndexOfTable(const TTokens& tokens)
{
    // Behind the table of an UPDATE, the classifier takes columns for tables too.
    if (HasType(tokens, 0, stUpdate) && !HasType(tokens, tokens.size() - 1, stDot)) {
        const auto first = std::ranges::find(tokens, stTableName, &TSQLToken::SQLToken);
        return first == tokens.end() ? -1 : first - tokens.begin();
    }
    qsizetype table = tokens.size() - 1;
    while (table >= 0 && !HasType(tokens, table, stTableName) && !HasType(tokens, table, stParentTableName))
        --table;
    return table;
}

/// The table whose columns are offered, qualified and quoted; empty for none.
QString TableOfFields(const TTokens& tokens, const TCaretContext& context)
{
    if (HasType(tokens, 0, stCreateTable) && !EndsInsideReferences(tokens))
        return {};
    const qsizetype table = IndexOfTable(tokens);
    if (table < 0)
        return {};
    const QString schema = SchemaBefore(tokens, table);
    const bool mayBeAlias = HasType(tokens, 0, stSelect) && schema.isEmpty();
    const QString aliased = mayBeAlias ? ResolveAlias(tokens[table].Value, context) : QString();
    return aliased.isEmpty() ? QuoteQualifiedName(schema, tokens[table].Value) : aliased;
}

void AddNames(const QStringList& names, TPriority priority, const QString& category, QList<TProposalItem>& items)
{
    for (const QString& name : names)
        items.append({priority, category, name, QuoteUnlessPlain(name)});
}

/// Behind a schema and its dot only that schema's objects, and those bare.
void AddObjects(const QStringList& identifiers, const QString& prefix, QList<TProposalItem>& items)
{
    const QString category = QStringLiteral("table");
    const QString typedSchema = UnquoteIdentifier(prefix);
    for (const QString& identifier : identifiers) {
        const auto [schema, name] =
            IsPlainIdentifier(identifier) ? TQualifiedName{{}, identifier} : SplitQualifiedName(identifier);
        const bool isBare = prefix.isEmpty() ? schema.isEmpty() || SameText(schema, "main")
                                             : SameIdentifierText(SchemaOrMain(schema), typedSchema);
        if (isBare)
            items.append({TPriority::Object, category, name, QuoteUnlessPlain(name)});
        if (prefix.isEmpty() && !schema.isEmpty()) {
            items.append({TPriority::Object, category, schema + u'.' + name,
                          QuoteUnlessPlain(schema) + u'.' + QuoteUnlessPlain(name)});
        }
    }
}

bool ComesBefore(const TProposalItem& a, const TProposalItem& b)
{
    if (a.Priority != b.Priority)
        return a.Priority < b.Priority;
    if (a.Priority == TPriority::Word && a.Category != b.Category)
        return a.Category < b.Category;
    return CompareText(a.Name, b.Name) < 0;
}

} // namespace

bool IsWordCharacter(QChar character)
{
    return character.isLetterOrNumber() || character.isSurrogate() || character == u'_' || character == u'$';
}

TCaretContext TCaretContext::At(QStringView script, qsizetype caret)
{
    const QStringView statement = StatementAt(script, caret);
    const qsizetype offset = std::clamp<qsizetype>(caret - (statement.data() - script.data()), 0, statement.size());
    const QStringView typed = statement.first(offset);

    const std::optional<qsizetype> unclosed = UnclosedStart(typed);
    const bool inName =
        unclosed && QStringView(u"[\"`").contains(typed[*unclosed]) && !typed.sliced(*unclosed).contains(u'\n');
    qsizetype start = inName ? *unclosed : offset;
    while (!inName && start > 0 && IsWordCharacter(typed[start - 1]))
        --start;
    return {typed.first(start).toString(), typed.sliced(start).toString(), statement.sliced(offset).toString(),
            unclosed && !inName};
}

QStringView TCaretContext::Input() const
{
    return QStringView(Word).sliced(!Word.isEmpty() && IsOpeningQuote(Word.front().unicode()) ? 1 : 0);
}

QStringView TCaretContext::RestOfQuotedName() const
{
    if (Input().size() == Word.size())
        return {};
    // A quote further on may as well open another name.
    const auto end = std::ranges::find_if_not(After, IsWordCharacter);
    const QChar closingQuote = Word.front() == u'[' ? QChar(u']') : Word.front();
    return end != After.end() && *end == closingQuote ? QStringView(After.begin(), end + 1) : QStringView();
}

QList<TProposalItem> BuildProposals(const TCaretContext& context, const ICompletionProposal& names, QObject* sender)
{
    const TTokens tokens = Classifier::TSQLParser(context.Before).Tokens();
    const TTokenTypes types = ProposedTypes(tokens);
    const auto ask = [&](const TTokenTypes& wanted, const TGetNamesEvent& event) {
        QStringList answer;
        if (types.Intersects(wanted))
            event(sender, answer);
        return answer;
    };

    QList<TProposalItem> items;
    AddNames(ask({stDatabaseName}, names.OnGetDatabases), TPriority::Database, "database", items);
    AddObjects(ask({stTableName, stParentTableName}, names.OnGetTableNames) + ask({stViewName}, names.OnGetViewNames) +
                   ask({stIndexName}, names.OnGetIndexNames) + ask({stTriggerName}, names.OnGetTriggerNames),
               SchemaBefore(tokens, tokens.size()), items);
    if (types.Intersects({stFieldName, stChildFieldName, stParentFieldName})) {
        QStringList fields;
        if (const QString table = TableOfFields(tokens, context); !table.isEmpty())
            names.OnGetFieldNames(sender, table, fields);
        AddNames(fields, TPriority::Field, "field", items);
    }
    AddNames(ask({stSavepointName}, names.OnGetSavepoints), TPriority::Savepoint, "savepoint", items);
    AddNames(ask({stCollateOption}, names.OnGetCollations), TPriority::Word, "collation", items);
    AddFixedWords(types, items);

    if (!std::ranges::is_sorted(items, ComesBefore))
        std::ranges::stable_sort(items, ComesBefore);
    items.erase(std::unique(items.begin(), items.end()), items.end());
    return items;
}

} // namespace Completion
