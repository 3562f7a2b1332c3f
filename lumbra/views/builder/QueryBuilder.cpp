#include "lumbra/views/builder/QueryBuilder.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/views/builder/model/QueryLayout.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QTreeWidget>

namespace {

constexpr int HandleWidth = 6;
constexpr int TreeLetters = 38;

} // namespace

TZentQueryBuilder::TZentQueryBuilder(QWidget* parent) : TZentSplitter(parent), FPopupMenu(new TPopupMenu(this))
{
    // The tree stands beside the diagram only: the ten columns of the list need the whole width.
    auto* sources = new TZentSplitter(this);
    FDiagram = new TQueryDiagram(sources);
    CreateTree(sources);
    sources->SetAlign(alRight);
    sources->setHandleWidth(HandleWidth);
    sources->setSizes({1, TreeLetters * fontMetrics().averageCharWidth()});
    FSelectList = new TSelectList(this);
    SetAlign(alBottom);
    setHandleWidth(HandleWidth);

    ConnectDiagram();
    FSelectList->Model().OnEdit = {this, &TZentQueryBuilder::SetRows};
    for (QAbstractScrollArea* area : std::initializer_list<QAbstractScrollArea*>{FDiagram, FSelectList}) {
        area->setContextMenuPolicy(Qt::CustomContextMenu);
        ConnectGuarded(area, &QWidget::customContextMenuRequested, this,
                       [this, area](QPoint at) { ShowPopupMenu(*area, at); });
    }
}

void TZentQueryBuilder::CreateTree(QWidget* parent)
{
    FTree = new QTreeWidget(parent);
    FTree->setIndentation(FTree->indentation() * 2 / 3);
    // Long names mostly differ at their ends.
    FTree->setTextElideMode(Qt::ElideMiddle);
    FTree->setHeaderHidden(true);
    FTree->setUniformRowHeights(true);
    const auto addSource = [this](const QTreeWidgetItem* node, int) {
        if (!node || !node->parent())
            return;
        FDesign.AddSource(FProvider.SourceName(node->text(0)));
        DesignChanged();
        FDiagram->ensureVisible(FDiagram->Boxes().last(), 0, 0);
    };
    ConnectGuarded(FTree, &QTreeWidget::itemActivated, this, addSource);
}

void TZentQueryBuilder::ConnectDiagram()
{
    FDiagram->OnTick = {this, [this](const TQueryColumn& column) {
                            FDesign.SetOutput(column, !FDesign.IsOutput(column));
                            DesignChanged();
                        }};
    FDiagram->OnJoin = {this, [this](const TQueryColumn& one, const TQueryColumn& other) {
                            FDesign.AddJoin(one, other);
                            DesignChanged();
                        }};
    FDiagram->OnDelete = {this, &TZentQueryBuilder::RemoveSource};
    FDiagram->OnMoved = {this, [this] { OnChange(this); }};
}

TQueryDesign TZentQueryBuilder::ReadDesign(const QString& sql) const
{
    return {sql, [this](const TQualifiedName& name) { return FProvider.ColumnsOf(name); }};
}

void TZentQueryBuilder::SetSQL(const QString& value)
{
    FDesign = ReadDesign(value);
    DesignChanged({});
}

QString TZentQueryBuilder::GetLayoutSQL() const
{
    return TQueryLayout{GetSQL(), FDiagram->Positions()}.ToXML();
}

void TZentQueryBuilder::SetLayoutSQL(const QString& value)
{
    const TQueryLayout layout = TQueryLayout::FromXML(value);
    FDesign = ReadDesign(layout.SQL);
    ShowDesign(layout.Positions);
}

void TZentQueryBuilder::RefreshMetadata(const TZentSQLiteMetadataProvider& provider)
{
    FProvider = provider;
    FillTree();
    // An open cell or menu means a row or a line of the former query.
    FSelectList->reset();
    FPopupMenu->close();
    SetLayoutSQL({});
}

void TZentQueryBuilder::FillTree()
{
    FTree->clear();
    if (!FProvider.HasMetadata())
        return;
    const std::pair<QString, QStringList> folders[] = {{Localize("Tables"), FProvider.GetTableNames()},
                                                       {Localize("Views"), FProvider.GetViewNames()}};
    const QString message = Localize("Query builder loading metadata object");
    qint64 loaded = 0;
    for (const auto& [caption, names] : folders) {
        auto* folder = new QTreeWidgetItem({caption});
        for (const QString& name : names) {
            folder->addChild(new QTreeWidgetItem({name}));
            GetProgress().DoProgress(message, ++loaded, folders[0].second.size() + folders[1].second.size());
        }
        FTree->addTopLevelItem(folder);
        folder->setExpanded(true);
    }
}

void TZentQueryBuilder::RearrangeLayout()
{
    DesignChanged({});
}

void TZentQueryBuilder::ShowDesign(const QList<QPoint>& positions)
{
    FDiagram->ShowDesign(FDesign, positions);
    FSelectList->Model().ShowRows(FDesign.Rows());
}

void TZentQueryBuilder::DesignChanged(const QList<QPoint>& positions)
{
    ShowDesign(positions);
    OnChange(this);
}

void TZentQueryBuilder::RemoveSource(int source)
{
    QList<QPoint> positions = FDiagram->Positions();
    positions.removeAt(source);
    FDesign.RemoveSource(source);
    // Boxes are used again, and the next source would inherit the selection.
    FDiagram->scene()->clearSelection();
    DesignChanged(positions);
}

void TZentQueryBuilder::SetRows(const TQueryRows& rows)
{
    const qsizetype joins = FDesign.Joins().size();
    FDesign.SetRows(rows);
    FDiagram->ShowDesign(FDesign, FDiagram->Positions());
    // The rows stay as the user has them, also one that is half filled in, unless some criteria have become a line.
    FSelectList->Model().ShowRows(FDesign.Joins().size() == joins ? rows : FDesign.Rows());
    OnChange(this);
}

QAction& TZentQueryBuilder::PopupMenuAddItem(const QString& caption, const std::function<void()>& handler)
{
    QAction& item = *FPopupMenu->addAction(caption);
    ConnectGuarded(&item, &QAction::triggered, this, [handler] { handler(); });
    return item;
}

void TZentQueryBuilder::ShowPopupMenu(const QAbstractScrollArea& area, QPoint point)
{
    FPopupMenu->clear();
    if (&area == FDiagram)
        AddDiagramItems(point);
    OnPopupMenuCompleted(this);
    if (!FPopupMenu->isEmpty())
        FPopupMenu->popup(area.viewport()->mapToGlobal(point));
}

void TZentQueryBuilder::AddDiagramItems(QPoint point)
{
    if (const std::optional<int> join = FDiagram->JoinAt(point))
        AddJoinItems(*join);
    else if (const std::optional<int> source = FDiagram->SelectedSource())
        PopupMenuAddItem(Localize("Remove from query"), [this, source] { RemoveSource(*source); });
}

void TZentQueryBuilder::AddJoinItems(int join)
{
    const std::pair<QString, TJoinKind> kinds[] = {{Localize("Inner join"), TJoinKind::Inner},
                                                   {Localize("Left join"), TJoinKind::Left}};
    for (const auto& [caption, kind] : kinds) {
        QAction& item = PopupMenuAddItem(caption, [this, join, wanted = kind] {
            FDesign.SetJoinKind(join, wanted);
            DesignChanged();
        });
        item.setCheckable(true);
        item.setChecked(FDesign.Joins()[join].Kind == kind);
    }
    PopupMenuAddItem(Localize("Remove join"), [this, join] {
        FDesign.RemoveJoin(join);
        DesignChanged();
    });
}
