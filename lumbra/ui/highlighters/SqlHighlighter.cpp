#include "lumbra/ui/highlighters/SqlHighlighter.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

using enum SqlSyntax::TtkTokenKind;
using enum SqlSyntax::TRangeState;

namespace {

struct TAttributeDefinition {
    TtkTokenKind Kind;
    const char* Name;
    TFontStyles Style = {};
};

constexpr TAttributeDefinition Attributes[] = {
    {tkComment, "Comment", fsItalic},
    {tkConditionalComment, "ConditionalComment", fsItalic},
    {tkDatatype, "DataType", fsBold},
    {tkDefaultPackage, "DefaultPackages", fsBold},
    {tkDelimitedIdentifier, "DelimitedIdentifier"},
    {tkException, "Exception", fsItalic},
    {tkFunction, "Function", fsBold},
    {tkIdentifier, "Identifier"},
    {tkKey, "ReservedWord", fsBold},
    {tkNumber, "Number"},
    {tkPLSQL, "PLSQL-ReservedWord", fsBold},
    {tkSpace, "Space"},
    {tkSQLPlus, "SQLPlus-Command", fsBold},
    {tkString, "String"},
    {tkSymbol, "Symbol"},
    {tkTableName, "TableName"},
    {tkVariable, "Variable"},
};

} // namespace

TZentSynSQLSyn::TZentSynSQLSyn(QObject* owner) : TSynCustomHighlighter(owner)
{
    for (const TAttributeDefinition& definition : Attributes)
        FAttributeOfKind[definition.Kind] = AddAttribute(definition.Name, definition.Style);
    FAttributeOfKind[tkUnknown] = FAttributeOfKind[tkIdentifier];
    SetDefaultFilter(Localize("SQL Files (*.sql)|*.sql"));

    const auto namesChanged = [this](QObject*) {
        RebuildWordTable();
        Changed(THighlighterChange::Looks);
    };
    FTableNames.OnChange = {this, namesChanged};
    FFunctionNames.OnChange = {this, namesChanged};
    RebuildWordTable();
}

void TZentSynSQLSyn::SetSQLDialect(TSQLDialect value)
{
    if (value == FDialect)
        return;
    FDialect = value;
    RebuildWordTable();
    Changed(THighlighterChange::Syntax);
}

void TZentSynSQLSyn::SetTableNames(const TStringList* value)
{
    FTableNames.SetLines(value ? QStringList(value->Lines()) : QStringList());
}

void TZentSynSQLSyn::SetFunctionNames(const TStringList* value)
{
    FFunctionNames.SetLines(value ? QStringList(value->Lines()) : QStringList());
}

void TZentSynSQLSyn::AssignAttribute(TtkTokenKind kind, const TSynHighlighterAttributes* value)
{
    if (value)
        AttributeOf(kind)->Assign(*value);
}

void TZentSynSQLSyn::Assign(const TSynCustomHighlighter& source)
{
    Update([&] {
        TSynCustomHighlighter::Assign(source);
        if (const auto* sql = dynamic_cast<const TZentSynSQLSyn*>(&source))
            SetSQLDialect(sql->FDialect);
    });
}

QString TZentSynSQLSyn::GetFriendlyLanguageName() const
{
    return Localize("SQL");
}

QString TZentSynSQLSyn::GetSampleSource() const
{
    if (FDialect == sqlNexus)
        return {};
    return "-- ANSI SQL sample source\r\nSELECT *\r\nFROM planets\r\nWHERE diameter < 13000\r\n  AND name <> 'Earth'";
}

TSynHighlighterAttributes* TZentSynSQLSyn::GetDefaultAttribute(TDefaultAttribute which) const
{
    constexpr TtkTokenKind kinds[] = {tkComment, tkIdentifier, tkKey, tkString, tkSpace, tkSymbol};
    return size_t(which) < std::size(kinds) ? AttributeOf(kinds[size_t(which)]) : nullptr;
}

void TZentSynSQLSyn::RebuildWordTable()
{
    for (char16_t c = 0; c < AsciiCount; ++c) {
        FAsciiIdentChars[c] =
            IsAsciiLetter(c) || IsAsciiDigit(c) || c == u'_' || SqlSyntax::ExtraIdentChars(FDialect).contains(c);
    }
    FWords.clear();
    const auto add = [this](QStringView word, TtkTokenKind kind) {
        const QString key = UpperCase(word);
        if (!FWords.contains(key))
            FWords.insert(key, kind);
    };
    for (int kind = 0; kind < SqlSyntax::TokenKindCount; ++kind) {
        for (const QStringView word : SqlSyntax::WordsOf(FDialect, TtkTokenKind(kind)).split(u',', Qt::SkipEmptyParts))
            add(word, TtkTokenKind(kind));
    }
    for (const QString& name : FTableNames.Lines())
        add(name, tkTableName);
    for (const QString& name : FFunctionNames.Lines())
        add(name, tkFunction);
}

TtkTokenKind TZentSynSQLSyn::KindOfWord(QStringView word) const
{
    return FWords.value(UpperCase(word), tkIdentifier);
}

bool TZentSynSQLSyn::IsKeyword(QStringView word) const
{
    const TtkTokenKind kind = KindOfWord(word);
    return kind == tkDatatype || kind == tkDefaultPackage || kind == tkException || kind == tkFunction ||
           kind == tkKey || kind == tkPLSQL;
}

bool TZentSynSQLSyn::IsIdentChar(QChar c) const
{
    // SQLite takes everything beyond ASCII for a letter.
    return c.unicode() < AsciiCount ? FAsciiIdentChars[c.unicode()] : FDialect == sqlSQLite;
}

TtkTokenKind TZentSynSQLSyn::GetTokenID() const
{
    return FScannedKind == tkIdentifier ? KindOfWord(GetToken()) : FScannedKind;
}

void TZentSynSQLSyn::Next()
{
    FTokenPos = FRun;
    if (FRun >= FLine.size())
        FScannedKind = Take(1, tkNull);
    else if (FRange == rsUnknown)
        FScannedKind = ScanToken();
    else
        FScannedKind = FRange == rsString ? ScanRestOfString() : ScanRestOfComment();
}

TtkTokenKind TZentSynSQLSyn::Take(int length, TtkTokenKind kind)
{
    FRun += length;
    return kind;
}

TtkTokenKind TZentSynSQLSyn::TakeRestOfLine(TtkTokenKind kind)
{
    FRun = int(FLine.size());
    return kind;
}

TtkTokenKind TZentSynSQLSyn::ScanToken()
{
    const char16_t c = Peek();
    if (c <= u' ')
        return ScanSpace();
    if (IsAsciiDigit(c))
        return ScanNumber();
    if (IsAsciiLetter(c) || c == u'_' || (c >= AsciiCount && FDialect == sqlSQLite))
        return ScanWord();
    return ScanSign();
}

TtkTokenKind TZentSynSQLSyn::ScanSign()
{
    const bool isSQLite = FDialect == sqlSQLite;
    switch (Peek()) {
    case u'\'': ++FRun; return ScanRestOfString();
    case u'"': return ScanDelimitedIdentifier(u'"');
    case u'[': return isSQLite || IsMSSQL() ? ScanDelimitedIdentifier(u']') : Take(1, tkSymbol);
    case u'`': return isSQLite || FDialect == sqlMySQL ? ScanDelimitedIdentifier(u'`') : Take(1, tkUnknown);
    case u'#': return FDialect == sqlMySQL ? TakeRestOfLine(tkComment) : Take(1, tkUnknown);
    case u'-': return Peek(1) == u'-' ? TakeRestOfLine(tkComment) : Take(1, tkSymbol);
    case u'/': return ScanSlash();
    case u':':
    case u'@': return ScanVariable();
    case u'$':
    case u'\\': return Take(1, tkUnknown);
    default: break;
    }
    if (Peek() > u'~')
        return Take(QChar::isHighSurrogate(Peek()) && QChar::isLowSurrogate(Peek(1)) ? 2 : 1, tkUnknown);
    return ScanOperator();
}

TtkTokenKind TZentSynSQLSyn::ScanOperator()
{
    const char16_t first = Peek();
    const char16_t second = Peek(1);
    switch (first) {
    case u'<': return Take(second == u'<' ? 2 + (Peek(2) == u'=') : 1 + (second == u'='), tkSymbol);
    case u'=': return Take(1 + (second == u'=' || second == u'>'), tkSymbol);
    case u'>':
    case u'&':
    case u'|':
    case u'+': return Take(1 + (second == u'=' || second == first), tkSymbol);
    case u'!':
    case u'%':
    case u'*':
    case u'^': return Take(1 + (second == u'='), tkSymbol);
    default: return Take(1, tkSymbol);
    }
}

TtkTokenKind TZentSynSQLSyn::ScanSlash()
{
    if (Peek(1) == u'*') {
        FRange = FDialect == sqlMySQL && Peek(2) == u'!' ? rsConditionalComment : rsComment;
        FRun += 2;
        return ScanRestOfComment();
    }
    if (Peek(1) == u'/' && FDialect == sqlNexus)
        return TakeRestOfLine(tkComment);
    return Take(1 + (Peek(1) == u'='), tkSymbol);
}

TtkTokenKind TZentSynSQLSyn::ScanRestOfComment()
{
    const TtkTokenKind kind = FRange == rsConditionalComment ? tkConditionalComment : tkComment;
    const qsizetype end = FLine.indexOf(u"*/", FRun);
    if (end < 0)
        return TakeRestOfLine(kind);
    FRange = rsUnknown;
    FRun = int(end) + 2;
    return kind;
}

TtkTokenKind TZentSynSQLSyn::ScanRestOfString()
{
    for (; FRun < FLine.size(); ++FRun) {
        if (Peek() == u'\'') {
            FRange = rsUnknown;
            return Take(1, tkString);
        }
        if (Peek() == u'\\' && FDialect == sqlMySQL)
            ++FRun;
    }
    FRange = rsString;
    return TakeRestOfLine(tkString);
}

TtkTokenKind TZentSynSQLSyn::ScanDelimitedIdentifier(QChar closing)
{
    for (++FRun; FRun < FLine.size(); ++FRun) {
        if (Peek() != closing)
            continue;
        ++FRun;
        if (Peek() != closing)
            break;
    }
    return tkDelimitedIdentifier;
}

TtkTokenKind TZentSynSQLSyn::ScanSpace()
{
    while (FRun < FLine.size() && Peek() <= u' ')
        ++FRun;
    return tkSpace;
}

TtkTokenKind TZentSynSQLSyn::ScanNumber()
{
    // A single minus sign belongs to a date; two begin a comment, which may hold an apostrophe.
    const auto isSingle = [this](char16_t sign) { return Peek() == sign && Peek(1) != sign; };
    while (IsAsciiDigit(Peek()) || isSingle(u'.') || isSingle(u'-'))
        ++FRun;
    return tkNumber;
}

TtkTokenKind TZentSynSQLSyn::ScanVariable()
{
    const bool isAt = Peek() == u'@';
    if (isAt && Peek(1) == u'@' && IsMSSQL())
        return ScanWord();
    const bool startsVariable =
        isAt ? FDialect != sqlMySQL && FDialect != sqlOracle : FDialect == sqlOracle || FDialect == sqlIngres;
    ++FRun;
    if (!startsVariable)
        return tkSymbol;
    SkipIdentChars();
    return tkVariable;
}

TtkTokenKind TZentSynSQLSyn::ScanWord()
{
    SkipIdentChars();
    if (FDialect == sqlOracle && KindOfWord(GetToken()) == tkComment)
        return TakeRestOfLine(tkComment);
    return tkIdentifier;
}

void TZentSynSQLSyn::SkipIdentChars()
{
    while (IsIdentChar(Peek()) && !(Peek() == u'-' && Peek(1) == u'-'))
        ++FRun;
}
