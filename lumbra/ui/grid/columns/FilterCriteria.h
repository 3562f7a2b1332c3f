#pragma once

#include <QMap>
#include <QString>

class TDLDataSet;

/// What the user has typed into a grid's filter row: a plain value, to be kept while the dataset is reopened.
struct TZentFilterCriteria {
    /// By field name.
    QMap<QString, QString> Texts;
    /// The tick that switches the filter off without forgetting it.
    bool Active = true;

    /// The dataset's filter: one condition for each of its visible fields that has a text.
    QString GetFilterText(const TDLDataSet& dataSet) const;
    bool operator==(const TZentFilterCriteria&) const = default;
};
