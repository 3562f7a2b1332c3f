#include "lumbra/schema/items/TableComments.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

#include <QHash>

#include <algorithm>
#include <optional>
#include <vector>

namespace {

struct TComment {
    QString Text;
    /// It precedes what it belongs to, rather than standing within or behind it.
    bool IsAbove;
    bool IsInExpression = false;
    /// What it belongs to.
    std::size_t Part = 0;
};

/// Between two tokens there are only blanks and comments. One on a line of its own passes for above.
QList<TComment> ReadComments(QStringView gap)
{
    QList<TComment> comments;
    bool isAbove = false;
    for (qsizetype at = 0; at < gap.size(); ++at) {
        if (gap[at] == u'-' || gap[at] == u'/') {
            const QStringView closer = gap[at] == u'-' ? u"\n" : u"*/";
            const qsizetype closing = gap.indexOf(closer, at + 2);
            const qsizetype end = closing < 0 ? gap.size() : closing + closer.size();
            comments.append({Trim(gap.sliced(at, end - at)), isAbove});
            at = end - 1;
        }
        isAbove = isAbove || gap[at] == u'\n';
    }
    return comments;
}

/// A CREATE TABLE, cut at the parentheses around its list and at the commas there: part 0 is what precedes the list,
/// the last part what follows it, and each one between them a column or a constraint.
class TTableText {
public:
    explicit TTableText(const QString& sql) : FSQL(sql), FSymbols(SQLiteScanner().ScanAll(sql))
    {
        int depth = 0;
        for (std::size_t index = 0; index < FSymbols.size(); ++index) {
            const int kind = FSymbols[index].Kind;
            depth -= kind == sym::CloseParen;
            if (depth == 0 ? kind == sym::OpenParen || kind == sym::CloseParen : depth == 1 && kind == sym::Comma)
                FCuts.push_back(index);
            depth += kind == sym::OpenParen;
        }
    }

    std::size_t GetLastPart() const { return FCuts.size(); }

    QString GetText(std::size_t part) const
    {
        const qsizetype start = part == 0 ? 0 : FSymbols[FCuts[part - 1]].End();
        const qsizetype end = part == GetLastPart() ? FSQL.size() : FSymbols[FCuts[part]].Pos;
        return FSQL.sliced(start, end - start);
    }

    /// The name of a column. Of a constraint all words, but for the table that it refers to, whose columns are others.
    /// They are the same whether they are quoted or not.
    QStringList GetWords(std::size_t part) const
    {
        QStringList words;
        const std::size_t start = FCuts[part - 1] + 1;
        const bool isConstraint = TableConstraintStarts.Contains(FSymbols[start].Kind);
        const std::size_t end = isConstraint ? FCuts[part] : std::min(start + 1, FCuts[part]);
        for (std::size_t index = start; index < end && FSymbols[index].Kind != sym::References; ++index)
            words.append(LowerCase(UnquoteIdentifier(FSymbols[index].TextIn(FSQL).toString())));
        return words;
    }

    QList<TComment> GetComments() const
    {
        QList<TComment> comments;
        std::size_t part = 0;
        int depth = 0;
        for (std::size_t index = 0; index < FSymbols.size(); ++index) {
            const qsizetype start = index == 0 ? 0 : FSymbols[index - 1].End();
            const QStringView gap = QStringView(FSQL).sliced(start, FSymbols[index].Pos - start);
            const bool beginsPart = part > 0 && part < GetLastPart() && FCuts[part - 1] == index - 1;
            const bool endsPart = part < GetLastPart() && FCuts[part] == index;
            // A comment on a line of its own belongs to what follows. One behind a comma belongs to what precedes it,
            // unless the next column stands on the same line.
            for (TComment& comment : ReadComments(gap)) {
                comment.IsAbove = comment.IsAbove ? beginsPart || endsPart : beginsPart && !gap.contains(u'\n');
                comment.Part = comment.IsAbove ? part + endsPart : part - beginsPart;
                comment.IsInExpression = depth > 1;
                comments.append(comment);
            }
            part += endsPart;
            depth += (FSymbols[index].Kind == sym::OpenParen) - (FSymbols[index].Kind == sym::CloseParen);
        }
        return comments;
    }

private:
    const QString& FSQL;
    std::vector<TSymbol> FSymbols;
    std::vector<std::size_t> FCuts;
};

/// A generated CREATE TABLE, with places for comments above and behind each part.
class TCommentedTable {
public:
    explicit TCommentedTable(const TTableText& table) : FTable(table), FPlaces(table.GetLastPart() + 1)
    {
        for (std::size_t part = 1; part < table.GetLastPart(); ++part)
            FParts.insert(table.GetWords(part).join(u' '), part);
    }

    void TakeComments(const TTableText& stored)
    {
        std::vector<std::optional<TTarget>> targets{TTarget{0, true}};
        for (std::size_t part = 1; part < stored.GetLastPart(); ++part)
            targets.push_back(FindTarget(stored.GetWords(part)));
        targets.push_back(TTarget{FTable.GetLastPart(), false});
        // One above the first column may be the heading of the whole table.
        const auto isHeading = [](const TComment& comment) { return comment.Part == 1 && comment.IsAbove; };

        // An expression that was edited has the comments that were typed into it, which may be those that it had.
        QList<std::pair<QString, std::optional<std::size_t>>> typed;
        for (const TComment& comment : FTable.GetComments()) {
            if (comment.IsInExpression)
                typed.append({comment.Text, FindColumn(FTable.GetWords(comment.Part))});
        }
        for (const TComment& comment : stored.GetComments()) {
            const std::optional<TTarget> target = targets[comment.Part];
            // The generator ends a CHECK in an empty comment.
            const bool isTyped = comment.IsInExpression && target && typed.removeOne({comment.Text, target->Part});
            const bool isKept = comment.Text != u"/**/" && !isTyped;
            if (isKept && (target || isHeading(comment)))
                Add(comment, target.value_or(TTarget{1, false}));
        }
    }

    QString GetText() const
    {
        const std::size_t last = FTable.GetLastPart();
        QString text;
        for (std::size_t part = 0; part < last; ++part) {
            const TPlace& place = FPlaces[part];
            text += part == 0 ? FTable.GetText(part) + u'(' : place.Above + FNewLine + Trim(FTable.GetText(part));
            if (part > 0 && part + 1 < last)
                text += u',';
            if (!place.Behind.isEmpty())
                text += u' ' + place.Behind;
        }
        return CloseLineComment(text + FPlaces[last].Above) + u')' + FTable.GetText(last);
    }

private:
    struct TPlace {
        QString Above;
        QString Behind;
    };

    struct TTarget {
        std::size_t Part;
        /// Behind a part there is room for one comment, and that of its own comes first.
        bool HasRoomBehind;
    };

    /// None for a deleted column. A constraint that was edited, or is written elsewhere now, leaves its comments to the
    /// first column that it names.
    std::optional<TTarget> FindTarget(const QStringList& words) const
    {
        if (const auto part = FParts.constFind(words.join(u' ')); part != FParts.cend())
            return TTarget{*part, true};
        if (const std::optional<std::size_t> column = FindColumn(words))
            return TTarget{*column, false};
        return words.size() > 1 ? std::optional(TTarget{FTable.GetLastPart(), false}) : std::nullopt;
    }

    /// The first one that a constraint names.
    std::optional<std::size_t> FindColumn(const QStringList& words) const
    {
        for (qsizetype index = std::max<qsizetype>(words.indexOf(u"("), 0); index < words.size(); ++index) {
            if (const auto column = FParts.constFind(words[index]); column != FParts.cend())
                return *column;
        }
        return std::nullopt;
    }

    void Add(const TComment& comment, const TTarget& target)
    {
        const bool isBehind = target.HasRoomBehind && !comment.IsAbove;
        const QString above = isBehind ? std::exchange(FPlaces[target.Part].Behind, comment.Text) : comment.Text;
        if (!above.isEmpty())
            FPlaces[std::max<std::size_t>(target.Part, 1)].Above += FNewLine + above;
    }

    const QString FNewLine = CrLf + SpaceString(TSQLBuilder::GetIndentWidth());
    const TTableText& FTable;
    QHash<QString, std::size_t> FParts;
    std::vector<TPlace> FPlaces;
};

bool HasSameTokens(const QString& a, const QString& b)
{
    return std::ranges::equal(SQLiteScanner().ScanAll(a), SQLiteScanner().ScanAll(b),
                              [&](const TSymbol& x, const TSymbol& y) { return x.TextIn(a) == y.TextIn(b); });
}

} // namespace

QString WithStoredComments(const QString& createSQL, const QString& storedSQL)
{
    const TTableText stored(storedSQL);
    if (stored.GetComments().isEmpty())
        return createSQL;
    const TTableText created(createSQL);
    TCommentedTable table(created);
    table.TakeComments(stored);
    const QString text = table.GetText();
    return HasSameTokens(text, createSQL) ? text : createSQL;
}
