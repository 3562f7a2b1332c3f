#include "lumbra/ui/highlighters/Highlighter.h"

#include "platform/rtl/Text.h"

#include <QScopedValueRollback>

#include <utility>

bool IsPunctuation(QChar c)
{
    const char16_t code = c.unicode();
    if (code > u'~')
        return code == u'§' || code == u'°' || code == u'´';
    return !IsAsciiLetter(code) && !IsAsciiDigit(code) && code != u'_';
}

TSynHighlighterAttributes::TSynHighlighterAttributes(QString name, TFontStyles style)
    : FName(std::move(name)), FLook{.Style = style}
{}

void TSynHighlighterAttributes::Change(const TLook& look)
{
    if (look == FLook)
        return;
    FLook = look;
    OnChange(this);
}

void TSynCustomHighlighter::SetEnabled(bool value)
{
    if (std::exchange(FEnabled, value) != value)
        Changed(THighlighterChange::Looks);
}

void TSynCustomHighlighter::Assign(const TSynCustomHighlighter& source)
{
    Update([&] {
        for (const auto& own : FAttributes) {
            for (const auto& other : source.FAttributes) {
                if (own->GetName() == other->GetName())
                    own->Assign(*other);
            }
        }
        SetDefaultFilter(source.FDefaultFilter);
        SetEnabled(source.FEnabled);
    });
}

TSynHighlighterAttributes* TSynCustomHighlighter::GetAttribute(int index) const
{
    CheckIndex(index, GetAttrCount());
    return FAttributes[index].get();
}

TSynHighlighterAttributes* TSynCustomHighlighter::AddAttribute(const QString& name, TFontStyles style)
{
    auto& attribute = FAttributes.emplace_back(std::make_unique<TSynHighlighterAttributes>(name, style));
    attribute->OnChange = {this, [this](QObject*) { Changed(THighlighterChange::Looks); }};
    return attribute.get();
}

void TSynCustomHighlighter::Update(const std::function<void()>& changes)
{
    {
        const QScopedValueRollback updating(FUpdating, true);
        changes();
    }
    if (FPendingChange)
        Changed(*FPendingChange);
}

void TSynCustomHighlighter::Changed(THighlighterChange change)
{
    FPendingChange = std::max(change, FPendingChange.value_or(change));
    if (!FUpdating)
        FObservers.Notify(*std::exchange(FPendingChange, std::nullopt));
}

void TSynCustomHighlighter::SetLine(const QString& line)
{
    FLine = line;
    FRun = 0;
    Next();
}

void TSynCustomHighlighter::NextToEol()
{
    while (!GetEol())
        Next();
}
