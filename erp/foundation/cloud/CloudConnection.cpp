#include "erp/foundation/cloud/CloudConnection.h"

#include "platform/rtl/Text.h"

TCloudConnectionType CloudTypeOf(const QString& name)
{
    return SameText(name, u"Amazon") ? cctAmazon : cctAzure;
}
