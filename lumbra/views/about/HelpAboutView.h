#pragma once

#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/forms/ViewFactory.h"

class TViewForm;

/// The white card that serves as the splash screen and as the about box, whatever the look of the other windows.
/// A click anywhere, or Esc, closes it. Its form owns it.
class TLumbraHelpAboutView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(QString Title READ GetTitle WRITE SetTitle)
    Q_PROPERTY(QString Version READ GetVersion WRITE SetVersion)
public:
    explicit TLumbraHelpAboutView(TViewForm& form);

    QString GetTitle() const { return FTitle->text(); }
    void SetTitle(const QString& value) { FTitle->setText(value); }
    QString GetVersion() const { return FVersion->text(); }
    void SetVersion(const QString& value) { FVersion->setText(value); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    TZentLabel* AddLabel(const QString& text, int pointSize, QFont::Weight weight);

    TZentLabel* FTitle = nullptr;
    TZentLabel* FVersion = nullptr;
};

/// Shows a TLumbraHelpAboutViewModel on a form of its own.
/// The form keeps its texts when the view model is freed.
class TLumbraHelpAboutViewFactory : public TViewFactoryVcl {
public:
    TClass ViewModelClass() const override;
    void BindViewModelToView(TViewModel& viewModel, TViewModel* mainViewModel, QObject& view) const override;
};
