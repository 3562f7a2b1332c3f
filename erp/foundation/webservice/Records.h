#pragma once

// All records that the central web service exchanges. Their names and members are those on the wire.

#include "erp/foundation/webservice/BusinessRecords.h"
#include "erp/foundation/webservice/CommonRecords.h"
#include "erp/foundation/webservice/OperationRecords.h"
#include "erp/foundation/webservice/SalesRecords.h"
