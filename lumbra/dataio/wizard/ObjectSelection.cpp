#include "lumbra/dataio/wizard/ObjectSelection.h"

#include "lumbra/schema/model/Metadata.h"
#include "platform/rtl/Localize.h"

namespace {

struct TNodeType {
    const char* Caption;
    const char* Id;
};

constexpr TObjectTypes NoTypes{false, false, false, false, false, false};
constexpr TNodeType Structure{"Structure", "structure"};
constexpr TNodeType Data{"Data", "data"};
constexpr TNodeType Constraints{"Constraints", "constraints"};
constexpr TNodeType Index{"Index", "index"};
constexpr TNodeType Trigger{"Trigger", "trigger"};

TNodeType TypeOf(const TMetadataBaseItem& object)
{
    if (qobject_cast<const TBaseTableInfo*>(&object))
        return {"Table", "table"};
    return qobject_cast<const TBaseViewInfo*>(&object) ? TNodeType{"View", "view"}
                                                       : TNodeType{"Virtual Table", "virtual table"};
}

QString KeyOf(const TMetadataBaseItem& object, const TNodeType& part = {"", ""}, const QString& partName = {})
{
    return QStringList{object.GetName(), TypeOf(object).Id, partName, part.Id}.join(QChar::Null);
}

/// Without its constraints a table is generated, for which all of it must be known.
bool OffersConstraints(const TMetadataBaseItem& object)
{
    const auto* table = qobject_cast<const TSQLiteTableInfo*>(&object);
    return table && !table->IsIncomplete;
}

TObjectNode NodeOf(const TMetadataBaseItem& object, const TObjectTypes& types)
{
    TObjectNode node{object.GetName(), Localize(TypeOf(object).Caption), KeyOf(object)};
    const auto addPart = [&](const char* text, const TNodeType& type, bool checked) {
        node.Children.append({Localize(text), Localize(type.Caption), KeyOf(object, type), checked});
    };
    const auto addItems = [&](const TObjectList* items, const TNodeType& type, bool checked) {
        for (const auto* item : items ? ItemsAs<TMetadataBaseItem>(items) : QList<TMetadataBaseItem*>())
            node.Children.append(
                {item->GetName(), Localize(type.Caption), KeyOf(object, type, item->GetName()), checked});
    };
    if (qobject_cast<const TBaseViewInfo*>(&object)) {
        addPart("Copy view structure", Structure, types.Views);
    } else {
        addPart("Copy table structure", Structure, types.TableStructure);
        addPart("Copy records", Data, types.TableData);
    }
    if (OffersConstraints(object))
        addPart("Copy constraints", Constraints, types.Constraints);
    addItems(IndexesOf(object), Index, types.Indexes);
    addItems(TriggersOf(object), Trigger, types.Triggers);
    return node;
}

void TrimToSelection(TObjectOption& option, const TObjectSelection& selection)
{
    const TMetadataBaseItem& object = *option.GetDest();
    const auto deleteUnselected = [&](TZentObjectListBase* items, const TNodeType& type) {
        for (int index = items ? items->Count() : 0; index-- > 0;) {
            const auto* item = CheckedCast<TMetadataBaseItem>(items->GetItem(index));
            if (!selection.contains(KeyOf(object, type, item->GetName())))
                items->Delete(index);
        }
    };
    option.IncludeStructure = selection.contains(KeyOf(object, Structure));
    option.IncludeData = selection.contains(KeyOf(object, Data));
    option.IncludeConstraints = !OffersConstraints(object) || selection.contains(KeyOf(object, Constraints));
    deleteUnselected(IndexesOf(object), Index);
    deleteUnselected(TriggersOf(object), Trigger);
}

} // namespace

QList<TObjectNode> ListObjectNodes(const TBaseMetadata& metadata, const TObjectTypes& types)
{
    QList<TObjectNode> nodes;
    const auto* sqlite = qobject_cast<const TDLSQLiteMetadata*>(&metadata);
    const auto add = [&](const TObjectList* objects) {
        for (const TMetadataBaseItem* object : ItemsAs<TMetadataBaseItem>(objects)) {
            // The other side of a transfer knows none of the files that are attached here.
            const bool isOwn = !sqlite || SplitObjectName(object->GetName()).Schema == MainSchemaName;
            nodes.append(NodeOf(*object, isOwn ? types : NoTypes));
        }
    };
    add(metadata.GetUserTables());
    if (sqlite)
        add(sqlite->GetVirtualTables());
    add(metadata.GetViews());
    return nodes;
}

void ApplyObjectSelection(const TObjectSelection& selection, TObjectOptions& options)
{
    std::erase_if(options, [&](const TObjectOption& option) { return !selection.contains(KeyOf(*option.GetDest())); });
    for (TObjectOption& option : options)
        TrimToSelection(option, selection);
}
