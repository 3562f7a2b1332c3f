#pragma once

#include "lumbra/ui/highlighters/Highlighter.h"
#include "lumbra/ui/highlighters/SqlDialects.h"
#include "platform/rtl/StringList.h"

#include <QHash>

#include <array>
#include <bitset>

/// Publishes the attribute of one kind of token. Setting it copies colours and style.
#define TOKEN_ATTRIBUTE(Name, Kind)                                                                                    \
    Q_PROPERTY(TSynHighlighterAttributes* Name READ Get##Name WRITE Set##Name)                                         \
public:                                                                                                                \
    TSynHighlighterAttributes* Get##Name() const                                                                       \
    {                                                                                                                  \
        return AttributeOf(SqlSyntax::Kind);                                                                           \
    }                                                                                                                  \
    void Set##Name(const TSynHighlighterAttributes* value)                                                             \
    {                                                                                                                  \
        AssignAttribute(SqlSyntax::Kind, value);                                                                       \
    }

/// Highlights SQL. Strings and /* comments */ may span lines; quoted names end with their line.
/// A word is looked up only when its kind is asked for, so running through a long script to learn
/// the states at the ends of its lines is cheap.
class TZentSynSQLSyn : public TSynCustomHighlighter {
    Q_OBJECT
    // clang-format off
    TOKEN_ATTRIBUTE(CommentAttri, tkComment)
    TOKEN_ATTRIBUTE(ConditionalCommentAttri, tkConditionalComment)
    TOKEN_ATTRIBUTE(DataTypeAttri, tkDatatype)
    TOKEN_ATTRIBUTE(DefaultPackageAttri, tkDefaultPackage)
    TOKEN_ATTRIBUTE(DelimitedIdentifierAttri, tkDelimitedIdentifier)
    TOKEN_ATTRIBUTE(ExceptionAttri, tkException)
    TOKEN_ATTRIBUTE(FunctionAttri, tkFunction)
    TOKEN_ATTRIBUTE(IdentifierAttri, tkIdentifier)
    TOKEN_ATTRIBUTE(KeyAttri, tkKey)
    TOKEN_ATTRIBUTE(NumberAttri, tkNumber)
    TOKEN_ATTRIBUTE(PLSQLAttri, tkPLSQL)
    TOKEN_ATTRIBUTE(SpaceAttri, tkSpace)
    TOKEN_ATTRIBUTE(SQLPlusAttri, tkSQLPlus)
    TOKEN_ATTRIBUTE(StringAttri, tkString)
    TOKEN_ATTRIBUTE(SymbolAttri, tkSymbol)
    TOKEN_ATTRIBUTE(TableNameAttri, tkTableName)
    TOKEN_ATTRIBUTE(VariableAttri, tkVariable)
    Q_PROPERTY(TStringList* TableNames READ GetTableNames WRITE SetTableNames)
    Q_PROPERTY(TStringList* FunctionNames READ GetFunctionNames WRITE SetFunctionNames)
    Q_PROPERTY(SqlSyntax::TSQLDialect SQLDialect READ GetSQLDialect WRITE SetSQLDialect)
    // clang-format on
public:
    Q_INVOKABLE explicit TZentSynSQLSyn(QObject* owner = nullptr);

    TSQLDialect GetSQLDialect() const { return FDialect; }
    void SetSQLDialect(TSQLDialect value);
    /// Further words to highlight; those of the dialect come first.
    TStringList* GetTableNames() { return &FTableNames; }
    void SetTableNames(const TStringList* value);
    TStringList* GetFunctionNames() { return &FFunctionNames; }
    void SetFunctionNames(const TStringList* value);

    QString GetKeyWords(TtkTokenKind kind) const { return SqlSyntax::WordsOf(FDialect, kind).toString(); }
    bool IsKeyword(QStringView word) const;
    TtkTokenKind GetTokenID() const;
    TSynHighlighterAttributes* AttributeOf(TtkTokenKind kind) const { return FAttributeOfKind[kind]; }

    QString GetLanguageName() const override { return "SQL"; }
    QString GetFriendlyLanguageName() const override;
    QString GetSampleSource() const override;
    void Assign(const TSynCustomHighlighter& source) override;
    TSynHighlighterAttributes* GetDefaultAttribute(TDefaultAttribute which) const override;
    bool IsIdentChar(QChar c) const final;
    void Next() final;
    int GetTokenKind() const override { return GetTokenID(); }
    TSynHighlighterAttributes* GetTokenAttribute() const override { return AttributeOf(GetTokenID()); }

private:
    static constexpr int AsciiCount = 128;

    void AssignAttribute(TtkTokenKind kind, const TSynHighlighterAttributes* value);
    void RebuildWordTable();
    TtkTokenKind KindOfWord(QStringView word) const;
    bool IsMSSQL() const { return FDialect == sqlMSSQL7 || FDialect == sqlMSSQL2K; }

    /// The character so far behind the scan position; 0 beyond the line.
    char16_t Peek(int ahead = 0) const { return FRun + ahead < FLine.size() ? FLine[FRun + ahead].unicode() : 0; }
    TtkTokenKind Take(int length, TtkTokenKind kind);
    TtkTokenKind TakeRestOfLine(TtkTokenKind kind);
    TtkTokenKind ScanToken();
    TtkTokenKind ScanSign();
    TtkTokenKind ScanOperator();
    TtkTokenKind ScanSlash();
    TtkTokenKind ScanRestOfComment();
    TtkTokenKind ScanRestOfString();
    TtkTokenKind ScanDelimitedIdentifier(QChar closing);
    TtkTokenKind ScanSpace();
    TtkTokenKind ScanNumber();
    TtkTokenKind ScanVariable();
    TtkTokenKind ScanWord();
    void SkipIdentChars();

    TSQLDialect FDialect = sqlStandard;
    /// `tkIdentifier` stands for any word.
    TtkTokenKind FScannedKind = SqlSyntax::tkNull;
    std::array<TSynHighlighterAttributes*, SqlSyntax::TokenKindCount> FAttributeOfKind{};
    std::bitset<AsciiCount> FAsciiIdentChars;
    /// By the word in upper case.
    QHash<QString, TtkTokenKind> FWords;
    TStringList FTableNames;
    TStringList FFunctionNames;
};

#undef TOKEN_ATTRIBUTE

/// The highlighter of every SQL editor of the program.
class TZentSynSQLiteSyn : public TZentSynSQLSyn {
    Q_OBJECT
public:
    Q_INVOKABLE explicit TZentSynSQLiteSyn(QObject* owner = nullptr) : TZentSynSQLSyn(owner)
    {
        SetSQLDialect(sqlSQLite);
    }
};
