#include "lumbra/ui/settings/HighlighterList.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "platform/rtl/Text.h"

#include <QCoreApplication>

namespace {

struct TDefaultColors {
    TColor Background, Comment, Keyword, Literal;
};

constexpr TDefaultColors DefaultColors[] = {{clWhite, clGray, clNavy, clGreen}, {clBlack, clSilver, clAqua, clLime}};

} // namespace

void TZentSyntaxHighlighterList::Assign(const TZentSyntaxHighlighterList& source)
{
    CopyFrom(&source);
    OnChange(this);
}

void TZentSyntaxHighlighterList::CopyProperties(const QObject* source)
{
    if (const auto* list = qobject_cast<const TZentSyntaxHighlighterList*>(source))
        Assign(*list);
}

TSynCustomHighlighter* TZentSyntaxHighlighterList::Find(const QString& languageName, bool isDarkSchema) const
{
    return FindFirst([&](const TSynCustomHighlighter* each) {
        return SameText(each->GetLanguageName(), languageName) && IsDarkHighlighter(*each) == isDarkSchema;
    });
}

TSynCustomHighlighter* TZentSyntaxHighlighterList::Find(const QString& displayName) const
{
    return FindFirst(
        [&](const TSynCustomHighlighter* each) { return SameText(GetHighlighterDisplayName(*each), displayName); });
}

TJSONValue TZentSyntaxHighlighterList::ToJSON(TJSONAllocator& allocator) const
{
    TJSONValue items(rapidjson::kArrayType);
    for (const TSynCustomHighlighter* highlighter : *this)
        items.PushBack(ObjectToJSON(highlighter, allocator), allocator);
    TJSONValue value(rapidjson::kObjectType);
    value.AddMember("Type", StringToJSON(ClassName(), allocator), allocator);
    value.AddMember("Items", items, allocator);
    return value;
}

void TZentSyntaxHighlighterList::FromJSON(const TJSONValue& value)
{
    const TJSONValue* type = FindJSONMember(value, "Type");
    const TJSONValue* items = FindJSONMember(value, "Items");
    Assert(type && SameText(JSONToString(*type), ClassName()) && items && items->IsArray());

    TZentSyntaxHighlighterList read;
    for (const TJSONValue& item : items->GetArray()) {
        const TJSONValue* itemType = FindJSONMember(item, "Type");
        const QString className = itemType ? JSONToString(*itemType) : QString();
        if (const TClass itemClass = TryFindClass(className); itemClass && CanHold(itemClass))
            read.Add(CreateObjectFromJSON(item).release());
        else
            TLogging::Log("Left out an unknown highlighter", className);
    }
    Assign(read);
}

TZentSyntaxHighlighterList& GlobalHighlighters()
{
    static QPointer<TZentSyntaxHighlighterList> list;
    if (!list) {
        list = new TZentSyntaxHighlighterList;
        list->setParent(QCoreApplication::instance());
    }
    return *list;
}

void AddDefaultHighlighters(TZentSyntaxHighlighterList& list)
{
    list.Clear();
    for (const TDefaultColors& colors : DefaultColors) {
        auto sql = std::make_unique<TZentSynSQLiteSyn>();
        SetHighlighterColors(*sql, colors.Background);
        sql->GetCommentAttri()->SetForeground(colors.Comment);
        sql->GetConditionalCommentAttri()->SetForeground(colors.Comment);
        sql->GetKeyAttri()->SetForeground(colors.Keyword);
        sql->GetStringAttri()->SetForeground(colors.Literal);
        sql->GetNumberAttri()->SetForeground(colors.Literal);
        list.Add(std::move(sql));
    }
}

void CopyHighlighter(const TSynCustomHighlighter& source, TSynCustomHighlighter& destination)
{
    destination.Update([&] { CopyObjectProperties(&source, &destination); });
}

bool IsDarkHighlighter(const TSynCustomHighlighter& highlighter)
{
    return IsDarkColor(highlighter.GetDefaultAttribute(TDefaultAttribute::Whitespace)->GetBackground());
}

QString GetHighlighterDisplayName(const TSynCustomHighlighter& highlighter)
{
    return highlighter.GetLanguageName() + (IsDarkHighlighter(highlighter) ? " Dark" : "");
}

void SetHighlighterColors(TSynCustomHighlighter& highlighter, TColor background)
{
    highlighter.Update([&] {
        SetHighlighterBackground(highlighter, background);
        for (int index = 0; index < highlighter.GetAttrCount(); ++index)
            highlighter.GetAttribute(index)->SetForeground(IsDarkColor(background) ? clWhite : clBlack);
    });
}

void SetHighlighterBackground(TSynCustomHighlighter& highlighter, TColor background)
{
    highlighter.Update([&] {
        for (int index = 0; index < highlighter.GetAttrCount(); ++index)
            highlighter.GetAttribute(index)->SetBackground(background);
    });
}

void ApplyThemeColor(TSynCustomHighlighter& highlighter, TColor background)
{
    const TSynCustomHighlighter* saved =
        GlobalHighlighters().Find(highlighter.GetLanguageName(), IsDarkColor(background));
    highlighter.Update([&] {
        SetHighlighterColors(highlighter, background);
        if (saved) {
            highlighter.Assign(*saved);
            SetHighlighterBackground(highlighter, background);
        }
    });
}
