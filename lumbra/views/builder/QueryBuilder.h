#pragma once

#include "lumbra/ui/controls/Containers.h"
#include "lumbra/views/builder/Diagram.h"
#include "lumbra/views/builder/MetadataProvider.h"
#include "lumbra/views/builder/SelectList.h"
#include "platform/ui/Bars.h"

class QTreeWidget;

/// The visual query builder: a diagram and a list that show and change one SELECT, and the tables and
/// views to choose from. What is refused raises and changes nothing. Its parent owns it. Main thread only.
class TZentQueryBuilder : public TZentSplitter {
    Q_OBJECT
public:
    explicit TZentQueryBuilder(QWidget* parent);

    /// The user or SetSQL has changed the query or moved a box; nothing else is reported.
    TNotifyEvent OnChange;
    /// The popup menu is about to open, and may get further items.
    TNotifyEvent OnPopupMenuCompleted;

    const QString& GetSQL() const { return FDesign.GetSQL(); }
    void SetSQL(const QString& value);
    /// The SQL and the places of the boxes, as XML.
    QString GetLayoutSQL() const;
    void SetLayoutSQL(const QString& value);

    /// Fills the tree anew, and empties the query.
    void RefreshMetadata(const TZentSQLiteMetadataProvider& provider);
    /// Only moves the boxes.
    void RearrangeLayout();

    TQueryDiagram& Diagram() const { return *FDiagram; }
    TSelectList& SelectList() const { return *FSelectList; }
    QTreeWidget& Tree() const { return *FTree; }
    TPopupMenu& PopupMenu() const { return *FPopupMenu; }
    QAction& PopupMenuAddItem(const QString& caption, const std::function<void()>& handler);

private:
    void CreateTree(QWidget* parent);
    void FillTree();
    void ConnectDiagram();
    /// At a point of the viewport of the diagram or the list.
    void ShowPopupMenu(const QAbstractScrollArea& area, QPoint point);
    void AddDiagramItems(QPoint point);
    void AddJoinItems(int join);

    TQueryDesign ReadDesign(const QString& sql) const;
    void ShowDesign(const QList<QPoint>& positions);
    /// After the user has changed the design.
    void DesignChanged(const QList<QPoint>& positions);
    void DesignChanged() { DesignChanged(FDiagram->Positions()); }
    void RemoveSource(int source);
    void SetRows(const TQueryRows& rows);

    TZentSQLiteMetadataProvider FProvider;
    TQueryDesign FDesign = ReadDesign({});
    TQueryDiagram* FDiagram;
    TSelectList* FSelectList;
    QTreeWidget* FTree = nullptr;
    TPopupMenu* FPopupMenu;
};
