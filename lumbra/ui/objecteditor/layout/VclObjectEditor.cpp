#include "lumbra/ui/objecteditor/layout/VclObjectEditor.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/forms/ViewForm.h"
#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"
#include "lumbra/ui/objecteditor/layout/Validator.h"
#include "lumbra/ui/objecteditor/layout/ViewControls.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QShortcut>
#include <QTabBar>

namespace {

TVclHelper& AsVcl(TObjectEditorHelper& helper)
{
    return *CheckedCast<TVclHelper>(&helper);
}

QWidget& AsWidget(QObject& container)
{
    Assert(container.isWidgetType(), "The container of a view must be a widget");
    return static_cast<QWidget&>(container);
}

QBoxLayout& LayoutOf(QObject& container)
{
    return *CheckedCast<QBoxLayout>(AsWidget(container).layout());
}

/// Null when the context wants none.
TZentMemo* CreateValidator(TVclHelper& helper, QWidget& pages)
{
    const int rows = helper.GetContext() ? helper.GetContext()->GetValidatorRows() : 0;
    if (rows <= 0)
        return nullptr;
    auto* memo = new TZentMemo(&pages);
    memo->SetName("mmoValidator");
    memo->setReadOnly(true);
    // With the usual margin, a single row would get a scroll bar for its one line.
    memo->document()->setDocumentMargin(1);
    LayoutOf(pages).addWidget(memo);
    helper.Realign([=](const IUxGuide& guide) { memo->setFixedHeight(guide.GetTextBoxHeight() * rows); });
    new TValidator(helper, *memo);
    return memo;
}

} // namespace

std::unique_ptr<QObject> TVclObjectEditor::CreateFormContainer(const QString& name)
{
    auto form = std::make_unique<TViewForm>();
    form->SetName(name);
    form->SetPersistPlacement(true);
    return form;
}

bool TVclObjectEditor::ShowFormContainer(QObject* container)
{
    auto* form = qobject_cast<TForm*>(container);
    Assert(form != nullptr, "The container is not a form");
    return form->ShowModal() == mrOk;
}

void TVclObjectEditor::CancelFormContainer(QObject& container)
{
    CheckedCast<TForm>(&container)->Close();
}

void TVclObjectEditor::ClearContainer(QObject& container)
{
    const auto trace = TLogging::BeginProc("TVclObjectEditor.ClearContainer");
    for (TVclHelper* helper : container.findChildren<TVclHelper*>(Qt::FindDirectChildrenOnly))
        helper->Retire();
}

void TVclObjectEditor::SetFormTitle(QObject& container, const TObjectViewModel& viewModel)
{
    if (auto* form = qobject_cast<TForm*>(&container))
        form->SetCaption(viewModel.Title);
}

TObjectEditorHelper& TVclObjectEditor::CreateHelper(QObject& container, TClass sourceClass,
                                                    const TEditorContextRef& context)
{
    auto* helper = new TVclHelper(AsWidget(container), sourceClass, context);
    auto* layout = new QVBoxLayout(helper->FPanel);
    helper->Realign([layout, inForm = helper->GetForm() != nullptr](const IUxGuide& guide) {
        const int horizontal =
            inForm ? guide.GetSpacingDialogBoxMarginHorz() : guide.GetSpacingSmallestSpaceBetweenControlsHorz();
        const int vertical =
            inForm ? guide.GetSpacingDialogBoxMarginVert() : guide.GetSpacingSmallestSpaceBetweenControlsVert();
        layout->setContentsMargins(horizontal, vertical, horizontal, vertical);
        layout->setSpacing(vertical);
    });
    return *helper;
}

void TVclObjectEditor::CreateList(TObjectEditorHelper& helper)
{
    TVclHelper& view = AsVcl(helper);
    auto* splitter = new TZentSplitter(view.FPanel);
    LayoutOf(*view.FPanel).addWidget(splitter, 1);
    // The splitter asks a widget for its width once, when it gets it.
    view.FPageList = new TPageList(view.Pages().Lines(), view.FPanel);
    splitter->addWidget(view.FPageList);
    ConnectGuarded(splitter, &QSplitter::splitterMoved, view.FPageList,
                   [list = view.FPageList] { list->OnDragged(list); });
    view.Realign([splitter](const IUxGuide& guide) { splitter->setHandleWidth(guide.GetDefaultSplitterWidth()); });
}

void TVclObjectEditor::CreatePageContainers(TObjectEditorHelper& helper, const TObjectViewModel& viewModel)
{
    const auto trace = TLogging::BeginProc("TVclObjectEditor.CreatePageContainers");
    TVclHelper& view = AsVcl(helper);
    auto* pages = new QWidget(view.FPanel);
    (new QVBoxLayout(pages))->setContentsMargins({});
    if (view.FPageList) {
        auto* splitter = CheckedCast<TZentSplitter>(view.FPageList->parentWidget());
        splitter->addWidget(pages);
        splitter->SetAlign(alLeft);
    } else {
        LayoutOf(*view.FPanel).addWidget(pages, 1);
    }

    const bool severalPages = view.Pages().Count() > 1;
    view.FPageControl = new TZentPageControl(pages);
    view.FPageControl->setTabBarAutoHide(!severalPages);
    view.FPageControl->tabBar()->setVisible(viewModel.ShowTabs && severalPages);
    view.FPageControl->setDocumentMode(!severalPages);
    LayoutOf(*pages).addWidget(view.FPageControl, 1);
    for (int index = 0; index < view.Pages().Count(); ++index) {
        auto* page = new TPageBox(view.FPageControl->AddTab(view.Pages().Get(index)));
        FillParent(*page);
        view.Pages().SetObject(index, page);
        view.Realign([page, severalPages](const IUxGuide& guide) {
            const int horizontal = severalPages ? guide.GetSpacingUnrelatedControlsHorz() : 0;
            const int vertical = severalPages ? guide.GetSpacingUnrelatedControlsVert() : 0;
            page->Groups().setContentsMargins(horizontal, vertical, horizontal, vertical);
            page->Groups().setSpacing(guide.GetSpacingUnrelatedControlsVert());
        });
    }
    view.FValidatorMemo = CreateValidator(view, *pages);
}

QObject& TVclObjectEditor::CreateGroupBox(QObject& page, const QString& caption, TObjectEditorHelper& helper,
                                          bool alignToClient)
{
    auto& box = *CheckedCast<TPageBox>(&page);
    QWidget* group =
        caption.isEmpty() ? new QWidget(box.widget()) : new TZentGroupBox(LiteralCaption(caption), box.widget());
    auto* rows = new QVBoxLayout(group);
    if (caption.isEmpty())
        rows->setContentsMargins({});
    box.AddGroup(*group, alignToClient);
    AsVcl(helper).Realign([rows](const IUxGuide& guide) { rows->setSpacing(guide.GetSpacingRelatedControlsVert()); });
    return *group;
}

void TVclObjectEditor::AddSeparator(QObject& group)
{
    auto* line = new QFrame(&AsWidget(group));
    line->setFrameStyle(int(QFrame::HLine) | int(QFrame::Sunken));
    LayoutOf(group).addWidget(line);
}

QObject& TVclObjectEditor::CreatePropertyContainer(QObject& group, const TProperty& descriptor,
                                                   TObjectEditorHelper& helper, const TPropertyEditor& editor)
{
    const auto* vclEditor = dynamic_cast<const TVclPropertyEditor*>(&editor);
    Assert(vclEditor != nullptr, "The property editor makes no widgets");
    auto* row = new QWidget(&AsWidget(group));
    auto* controls = new QHBoxLayout(row);
    controls->setContentsMargins({});
    // A strut, unlike a minimum height, leaves room for controls that the style makes taller.
    auto* strut = new QSpacerItem(0, 0);
    controls->addItem(strut);
    AsVcl(helper).Realign([=, units = vclEditor->GetHeightUnits(descriptor)](const IUxGuide& guide) {
        strut->changeSize(0, guide.GetTextBoxHeight() * units, QSizePolicy::Fixed, QSizePolicy::Minimum);
        controls->setSpacing(guide.GetSpacingBetweenButtonsHorz());
    });

    const bool alignToClient = descriptor.IsTrue("AlignToClient");
    if (!alignToClient)
        row->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    LayoutOf(group).addWidget(row, alignToClient ? 1 : 0);
    return *row;
}

void TVclObjectEditor::CreateLabel(const TProperty& descriptor, QObject& row, TObjectEditorHelper& helper)
{
    auto* label = new TZentLabel(descriptor.GetValue("Label"), &AsWidget(row));
    label->SetLayout(tlCenter);
    LayoutOf(row).addWidget(label);
    AsVcl(helper).FLabelsByPage[helper.GetContainer(descriptor.GetValue("Page"))].append(label);
}

void TVclObjectEditor::CreateButtonContainer(TObjectEditorHelper& helper, const TObjectViewModel& viewModel)
{
    TVclHelper& view = AsVcl(helper);
    const bool inForm = view.GetForm() != nullptr;
    auto* buttons = new QHBoxLayout;
    LayoutOf(*view.FPanel).addLayout(buttons);
    view.Realign([buttons](const IUxGuide& guide) { buttons->setSpacing(guide.GetSpacingBetweenButtonsHorz()); });
    const auto add = [&](const QString& caption, TModalResult result, const TNotifyEvent& onClick) {
        auto* button = new TZentButton(caption, inForm ? result : mrNone, view.FPanel);
        button->SetDefault(button->GetModalResult() == mrOk);
        button->SetCancel(button->GetModalResult() == mrCancel);
        button->OnClick = onClick;
        buttons->addWidget(button);
        return button;
    };

    if (viewModel.ShowResetButton)
        add(Localize("Reset"), mrNone, {&helper, &TObjectEditorHelper::Reset});
    buttons->addStretch();
    if (viewModel.ShowOkButton)
        view.FOkButton = add(Localize("OK"), mrOk, {&view, &TVclHelper::ApplyClick});
    if (viewModel.ShowApplyButton)
        view.FApplyButton = add(Localize("Apply"), mrNone, {&view, &TVclHelper::ApplyClick});
    if (viewModel.ShowCancelButton) {
        // A form may ask before it closes, so nothing is taken back here. Its next opening begins with a new buffer.
        const TNotifyEvent cancel{&helper, &TObjectEditorHelper::Cancel};
        view.FCancelButton = add(Localize("Cancel"), mrCancel, inForm ? TNotifyEvent() : cancel);
        view.CreateCancelAction();
    }
    if (inForm && viewModel.AskBeforeDiscarding)
        view.GetForm()->OnCloseQuery = {&view, &TVclHelper::ConfirmClosing};
    // A memo keeps both Enter and Tab for itself.
    if (inForm && view.FOkButton)
        QObject::connect(new QShortcut(Qt::CTRL | Qt::Key_Return, view.FPanel), &QShortcut::activated, view.FOkButton,
                         &QAbstractButton::click);
}

void TVclObjectEditor::ResizeFormContainer(TObjectEditorHelper& helper)
{
    const auto trace = TLogging::BeginProc("TVclObjectEditor.ResizeFormContainer");
    TVclHelper& view = AsVcl(helper);
    view.FPanel->show();
    view.FitForm();
}
