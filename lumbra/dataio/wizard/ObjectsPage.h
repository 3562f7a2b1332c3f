#pragma once

#include "lumbra/dataio/wizard/ObjectSelection.h"

#include <QWidget>

class TZentTreeList;

/// The wizard's tree of objects and their parts, each with a box, beside the two buttons that tick them all.
class TObjectsPage : public QWidget {
    Q_OBJECT
public:
    explicit TObjectsPage(QWidget* parent = nullptr);

    bool IsEmpty() const;
    void Clear();
    void Fill(const QList<TObjectNode>& nodes);
    TObjectSelection GetSelection() const;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void CheckAll(Qt::CheckState state);

    TZentTreeList* FObjectsTree;
};
