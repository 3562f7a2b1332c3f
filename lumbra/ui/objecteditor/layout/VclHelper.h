#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/objecteditor/EditorHelper.h"

#include <QAction>

class TForm;
class TObjectViewPanel;
class TPageList;
class TZentButton;
class TZentLabel;
class TZentPageControl;

/// The helper of a view that is made of widgets, which end with it. It keeps the buttons in step with the buffer,
/// the page list with the pages, and all sizes with the guide.
class TVclHelper : public TObjectEditorHelper {
    Q_OBJECT
    Q_PROPERTY(int TabIndex READ GetTabIndex WRITE SetTabIndex)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(QAction* CancelAction READ GetCancelAction)
public:
    TVclHelper(QWidget& container, TClass sourceClass, TEditorContextRef context);
    ~TVclHelper() override;

    /// Another page is shown.
    TNotifyEvent OnChange;
    TNotifyEvent OnTypingChange;

    /// A control holds something that the buffer doesn't have yet.
    bool IsTyping() const { return FTyping; }

    int GetTabIndex() const;
    /// A page that doesn't exist is ignored.
    void SetTabIndex(int value);
    /// What Esc runs while the focus is inside the view; null without a Cancel button.
    QAction* GetCancelAction() const { return FCancelAction; }
    Q_INVOKABLE void CancelClick(QObject* Sender);

    /// Runs the function now, and again whenever the guide's metrics change.
    void Realign(std::function<void(const IUxGuide&)> setSizes);
    /// For an editor whose HasPendingEdit has changed.
    void EnableButtons();

    void Retire() override;
    void AlignLabels() override;
    void MapListBoxToPageControl() override;

protected:
    void BufferPropertyChange(QObject*, const QString&) override { EnableButtons(); }
    bool ConfirmReset() override;

private:
    friend class TVclObjectEditor;

    /// Null when the container is a panel.
    TForm* GetForm() const;
    void CreateCancelAction();
    bool ConfirmEscape() const;
    void ConfirmClosing(QObject* sender, bool& canClose);
    void ApplyClick(QObject* sender);
    void PageChanged(QObject* sender);
    void FocusFirstControl();
    void MetricsChanged(QObject* sender);
    void FitForm();

    QPointer<TObjectViewPanel> FPanel;
    TPageList* FPageList = nullptr;
    TZentPageControl* FPageControl = nullptr;
    QWidget* FValidatorMemo = nullptr;
    QHash<const QObject*, QList<TZentLabel*>> FLabelsByPage;
    TZentButton* FOkButton = nullptr;
    TZentButton* FApplyButton = nullptr;
    TZentButton* FCancelButton = nullptr;
    QAction* FCancelAction = nullptr;
    bool FTyping = false;
    std::vector<std::function<void(const IUxGuide&)>> FRealignments;
    TUxGuideNotify FUxNotify;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
