#pragma once

#include <QStringList>

#include <map>

/// The points of an import at which a shop may have lines for its log. Some come with a value.
enum class TOrderEvent {
    Listed, ///< with the number of orders
    Beginning,
    Fetching, ///< with the order's number
    OrderIsNew,
    BuyerFound,   ///< with the person's code
    BuyerUnknown, ///< with the document
    BuyerBeginning,
    PersonWritten, ///< with the person's code
    CompanyLinkWritten,
    CustomerWritten,
    BuyerRegistered, ///< with the person's code
    BuyerFailed,     ///< with the failure's message
    BeforeHead,
    AfterHead,
    BeforeDelivery,
    AfterDelivery,
    BeforeNewItem,
    AfterNewItem,
    BeforeFurtherSize,
    AfterFurtherSize,
    Committed,
    RolledBack,
    Interrupted,
    BeforeImportDate,
    AfterImportDate,
    StatusWritten
};

/// The lines for each event; "%s" stands for its value.
using TOrderTexts = std::map<TOrderEvent, QStringList>;

/// Adds the lines that all shops with such a log share, for the events that `texts` does not name.
TOrderTexts WithUsualTexts(TOrderTexts texts);
