#include "lumbra/ui/settings/FileAssociations.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/ui/settings/DesktopFileTypes.h"

void TFileAssociationList::Refresh()
{
    FAssociated = GetAssociatedExtensions(GetExecutablePath());
    QStringList offered = FAssociated + QStringList{".db", ".db3", ".sqlite"};
    offered.removeDuplicates();
    offered.sort();
    Update([&] {
        Clear();
        for (const QString& extension : offered) {
            auto item = std::make_unique<TFileAssociation>();
            item->SetExtension(extension);
            item->SetSelected(FAssociated.contains(extension));
            Add(std::move(item));
        }
    });
}

void TFileAssociationList::Apply()
{
    try {
        for (const TFileAssociation* item : *this) {
            const bool associated = FAssociated.contains(NormalizeExtension(item->GetExtension()));
            if (item->GetSelected() && !associated)
                RegisterFileExtension(item->GetExtension(), GetExecutablePath());
            else if (!item->GetSelected() && associated)
                UnregisterFileExtension(item->GetExtension());
        }
    } catch (const Exception&) {
        Refresh();
        throw;
    }
    Refresh();
}
