#include "lumbra/ui/forms/DialogServices.h"

#include "lumbra/ui/controls/ImageTools.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/ui/forms/Prompts.h"

std::shared_ptr<IOpenDialog> GetOpenDialog()
{
    return GetService<IOpenDialog>();
}

std::shared_ptr<IOptionDialog> GetOptionDialog()
{
    return GetService<IOptionDialog>();
}

std::vector<TServiceRegistration> RegisterUIServices()
{
    return {RegisterServiceClass<TOpenDialogVcl, IOpenDialog>(),
            RegisterServiceClass<TOptionDialogVcl, IOptionDialog>(), RegisterService<TUxGuide, IUxGuide>(&GetUxGuide()),
            RegisterServiceClass<TImageTools, IImageTools>()};
}
