#pragma once

#include "erp/vendora/adapters/Shop.h"

/// For an integration of the head office with online branches: reports its links to the central web service, and
/// takes from there what those branches have in stock. Failures are logged, and the push goes on without it.
void ImportaEstoqueOnline(const TShopSession& session);
