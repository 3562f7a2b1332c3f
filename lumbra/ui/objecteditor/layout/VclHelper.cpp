#include "lumbra/ui/objecteditor/layout/VclHelper.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/objecteditor/layout/ViewControls.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QGuiApplication>
#include <QLayout>
#include <QScreen>
#include <QTabBar>

TVclHelper::TVclHelper(QWidget& container, TClass sourceClass, TEditorContextRef context)
    : TObjectEditorHelper(container, sourceClass, std::move(context)), FPanel(new TObjectViewPanel(container))
{
    FUxNotify.Add(this, {this, &TVclHelper::MetricsChanged});
}

TVclHelper::~TVclHelper()
{
    // First the bindings: a control that loses the focus as it goes would still write to the buffer.
    Guard([this] { Detach(); });
    delete FPanel;
}

void TVclHelper::Retire()
{
    TObjectEditorHelper::Retire();
    FUxNotify.Remove(this, {this, &TVclHelper::MetricsChanged});
    FPanel->hide();
}

TForm* TVclHelper::GetForm() const
{
    return qobject_cast<TForm*>(Owner());
}

int TVclHelper::GetTabIndex() const
{
    return std::max(FPageControl->currentIndex(), 0);
}

void TVclHelper::SetTabIndex(int value)
{
    if (FPageControl->GetPage(value))
        FPageControl->setCurrentIndex(value);
}

void TVclHelper::MapListBoxToPageControl()
{
    FPageControl->OnChange = {this, &TVclHelper::PageChanged};
    if (FPageList)
        FPageList->OnFocusedNodeChanged = {this, [this](QObject*) { SetTabIndex(FPageList->GetItemIndex()); }};
}

void TVclHelper::PageChanged(QObject*)
{
    if (FPageList)
        FPageList->SetItemIndex(GetTabIndex());
    // Who walks through the pages with the arrow keys needs the focus where it is.
    const bool onSelector = (FPageList && FPageList->hasFocus()) || FPageControl->tabBar()->hasFocus();
    if (!onSelector || QGuiApplication::mouseButtons() != Qt::NoButton)
        FAsync->DoLater({this, &TVclHelper::FocusFirstControl}, toIfNotQueued);
    OnChange(this);
}

void TVclHelper::FocusFirstControl()
{
    FPanel->FocusFirstControl();
}

void TVclHelper::Realign(std::function<void(const IUxGuide&)> setSizes)
{
    FRealignments.emplace_back(std::move(setSizes))(GetUxGuide());
}

void TVclHelper::MetricsChanged(QObject*)
{
    if (TForm* form = GetForm(); form && GetUxGuide().GetMainForm() && form != GetUxGuide().GetMainForm())
        form->setFont(GetUxGuide().GetMainFont());
    // The first call comes from the constructor.
    if (!FPanel || FRealignments.empty())
        return;
    for (const auto& setSizes : FRealignments)
        setSizes(GetUxGuide());
    AlignLabels();
    // Layouts that are hidden don't pass new sizes on by themselves.
    for (QWidget* control : FPanel->findChildren<QWidget*>())
        control->updateGeometry();
    FitForm();
}

void TVclHelper::FitForm()
{
    TForm* form = GetForm();
    if (!form || FPanel->isHidden())
        return;
    QSize optimal = FPanel->sizeHint();
    // The messages may come later, and must not push the rows out of sight.
    if (FValidatorMemo && FValidatorMemo->isHidden())
        optimal.rheight() += FValidatorMemo->height() + FValidatorMemo->parentWidget()->layout()->spacing();
    optimal = optimal.boundedTo(form->screen()->availableSize() * 0.9);
    form->setMinimumSize(optimal);
    if (!form->isVisible())
        form->resize(optimal);
}

void TVclHelper::AlignLabels()
{
    constexpr int Slack = 4;
    for (const QList<TZentLabel*>& labels : std::as_const(FLabelsByPage)) {
        int widest = 0;
        for (const TZentLabel* label : labels)
            widest = std::max(widest, label->fontMetrics().size(0, label->text()).width());
        for (TZentLabel* label : labels)
            label->setFixedWidth(widest + Slack);
    }
}

void TVclHelper::EnableButtons()
{
    const bool typing = HasPendingEdit();
    if (std::exchange(FTyping, typing) != typing)
        OnTypingChange(this);
    if (!GetBuffered() || !GetBuffer())
        return;
    const auto trace = TLogging::BeginProc("TVclHelper.BufferPropertyChange");
    // What is still being typed may be the only change, or the one that mends the object: ApplyClick finds out.
    const TEditorContextRef& context = GetContext();
    const bool changed = typing || !SameObjectProperties(GetBuffer(), GetSource());
    const bool valid = typing || !context || context->IsValid(GetBuffer());

    const auto enable = [](TZentButton* button, bool enabled) {
        if (button)
            button->setEnabled(enabled);
    };
    enable(FOkButton, valid && (changed || !context || context->GetAcceptSameValue()));
    enable(FApplyButton, valid && changed);
    enable(FCancelButton, changed || GetForm());
}

void TVclHelper::ApplyClick(QObject* sender)
{
    EndEdits();
    EnableButtons();
    // A failure, even a silent one, keeps the form open.
    if (!CheckedCast<QWidget>(sender)->isEnabled())
        throw EAbort();
    Apply(sender);
}

void TVclHelper::CreateCancelAction()
{
    FCancelAction = new QAction(Localize("Cancel"), this);
    ConnectGuarded(FCancelAction, &QAction::triggered, this, [this] { CancelClick(FCancelAction); });
    FPanel->OnEscape = {this, [this](QObject*) {
                            // The view may be rebuilt while the question is open.
                            const QPointer cancel = FCancelAction;
                            if (ConfirmEscape() && cancel)
                                cancel->trigger();
                        }};
}

/// Outside a form Esc is easily pressed once more than needed to leave a cell, and a whole design would be gone.
bool TVclHelper::ConfirmEscape() const
{
    return GetForm() || !FCancelButton->GetEnabled() ||
           CreateMessageDialog(Localize("Discard the changes?"), mtConfirmation, mbYes | mbNo, mbNo)->ShowModal() ==
               mrYes;
}

void TVclHelper::ConfirmClosing(QObject*, bool& canClose)
{
    const bool dropsChanges = GetForm()->GetModalResult() != mrOk && IsEdited();
    // The object may end while the question is open, and the form must not outlive it.
    canClose = !dropsChanges || ConfirmLoss(Localize("Discard the changes?")) || !GetSource();
}

void TVclHelper::CancelClick(QObject* Sender)
{
    if (TForm* form = GetForm())
        form->SetModalResult(mrCancel);
    else
        Cancel(Sender);
}

bool TVclHelper::ConfirmReset()
{
    return ShowMessageDlg(Localize("Reset to default values?"), mtWarning, mbYes | mbNo) == mrYes;
}
