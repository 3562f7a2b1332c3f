#pragma once

#include "lumbra/binding/ViewModel.h"
#include "platform/rtl/StringList.h"

#include <QKeySequence>

namespace Panel {
Q_NAMESPACE

enum TSide { sdLeft, sdTop, sdRight };
Q_ENUM_NS(TSide)

enum TStyle { stBold = 1, stItalic = 2, stUnderline = 4 };
Q_DECLARE_FLAGS(TStyles, TStyle)
Q_FLAG_NS(TStyles)
} // namespace Panel

using TAskEvent = TMethodOf<QObject*, bool&>;
using TOpenEvent = TMethodOf<QObject*, const QString&, qint64, const QList<QObject*>&, Panel::TSide>;

/// Stands for a view: it has no observers, only events, and it fires OnChange on every write.
class TPanel : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(bool Checked MEMBER Checked)
    Q_PROPERTY(int Height MEMBER Height)
    Q_PROPERTY(Panel::TSide Side MEMBER Side)
    Q_PROPERTY(Panel::TStyles Styles READ GetStyles WRITE SetStyles)
    Q_PROPERTY(QKeySequence Shortcut MEMBER Shortcut)
    Q_PROPERTY(TStringList* Lines READ GetLines)
    Q_PROPERTY(TViewModel* Model MEMBER Model)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TAskEvent OnAsk MEMBER OnAsk)
    Q_PROPERTY(TOpenEvent OnOpen MEMBER OnOpen)
public:
    QString GetCaption() const { return FCaption; }
    void SetCaption(const QString& value)
    {
        FCaption = value;
        ++Writes;
        OnChange(this);
    }
    Panel::TStyles GetStyles() const { return Styles; }
    void SetStyles(Panel::TStyles value) { Styles = value; }
    TStringList* GetLines() { return &Lines; }

    int Writes = 0;
    bool Checked = false;
    int Height = 0;
    Panel::TSide Side = Panel::sdLeft;
    Panel::TStyles Styles;
    QKeySequence Shortcut;
    TStringList Lines;
    TViewModel* Model = nullptr;
    TNotifyEvent OnChange;
    TAskEvent OnAsk;
    TOpenEvent OnOpen;

private:
    QString FCaption;
};
