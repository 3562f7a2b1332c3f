#include "lumbra/views/builder/QueryBuilder.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/views/builder/model/QueryLayout.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QTreeWidget>

namespace {

constexpr int HandleWidth = 6;
constexpr int TreeLetters = 24;

} // namespace

TZentQueryBuilder::TZentQueryBuilder(QWidget* parent) : TZentSplitter(parent), FPopupMenu(new TPopupMenu(this))
{
    auto* query = new TZentSplitter(this);
    FDiagram = new TQueryDiagram(query);
    FSelectList = new TSelectList(query);
    query->SetAlign(alBottom);
    query->setHandleWidth(HandleWidth);
    CreateTree();
    SetAlign(alRight);
    setHandleWidth(HandleWidth);
    setSizes({1, TreeLetters * fontMetrics().averageCharWidth()});

    ConnectDiagram();
    FSelectList->Model().OnEdit = {this, &TZentQueryBuilder::SetRows};
}

void TZentQueryBuilder::CreateTree()
{
    FTree = new QTreeWidget(this);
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
    FDiagram->setContextMenuPolicy(Qt::CustomContextMenu);
    ConnectGuarded(FDiagram, &QWidget::customContextMenuRequested, this, [this](QPoint at) { ShowPopupMenu(at); });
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

void TZentQueryBuilder::ShowPopupMenu(QPoint point)
{
    FPopupMenu->clear();
    if (const std::optional<int> join = FDiagram->JoinAt(point))
        AddJoinItems(*join);
    OnPopupMenuCompleted(this);
    if (!FPopupMenu->isEmpty())
        FPopupMenu->popup(FDiagram->viewport()->mapToGlobal(point));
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
