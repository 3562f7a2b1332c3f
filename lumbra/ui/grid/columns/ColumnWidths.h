#pragma once

#include "lumbra/ui/grid/cells/CellPainter.h"

#include <QHash>
#include <QSet>

/// Widths in pixels, by field name.
class TColumnWidths {
public:
    /// Set by every change; whoever has applied the widths clears it.
    bool Updated = false;

    /// 0 for a name that is not there.
    int GetWidthsByName(const QString& name) const { return FWidths.value(name); }
    /// The user's choice, which UpdateWidth leaves alone.
    void SetWidthsByName(const QString& name, int width);
    /// Measured widths only grow.
    void UpdateWidth(const QString& name, int width);
    /// Keeps the user's choices.
    void ForgetMeasured();
    void Clear();

private:
    QHash<QString, int> FWidths;
    QSet<QString> FChosen;
};

/// Gives a grid's columns their widths: measured from the rows at hand or set by the user, and kept for as long
/// as the dataset shows the same fields. The grid owns it.
class TColumnSizer : public QObject {
    Q_OBJECT
public:
    TColumnSizer(TZentGridDBDataController& data, const TCellPainter& painter);

    int GetStretchColumn() const { return FStretchColumn; }
    void SetStretchColumn(int value);
    void SetAutoWidth(bool value);

    /// After a rebuild. It does not move the dataset.
    /// New columns are measured in any case. Answers whether the fields are others than before.
    bool MeasureColumns(bool mayWiden = true);
    /// Widens the column soon, so it may be called while painting.
    void FitText(int column, const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QString GetFieldsSignature() const;
    int TextWidth(const QString& text) const;
    void MeasureTitles();
    void MeasureRows();
    void MeasureText(const TGridColumn& column, const QString& text);
    void ApplyWidths();
    void Stretch();
    void ColumnResized(int column, int width);

    TZentGridDBDataController& FData;
    const TCellPainter& FPainter;
    TGridHeader& FHeader;
    TColumnWidths FWidths;
    QString FFieldsSignature;
    int FStretchColumn = -1;
    bool FAutoWidth = false;
    bool FApplying = false;
};
