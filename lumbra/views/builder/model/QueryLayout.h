#pragma once

#include <QList>
#include <QPoint>
#include <QString>

/// A query and where its boxes stand, as it is kept for each database and in files:
///
///     <layout><sql>SELECT * FROM [t]</sql><box x="20" y="20"/></layout>
struct TQueryLayout {
    /// An empty text is an empty layout. Raises for a text that is no layout.
    static TQueryLayout FromXML(const QString& xml);
    /// Empty without a query.
    QString ToXML() const;

    QString SQL;
    /// In the order of the sources; there may be fewer or more of them.
    QList<QPoint> Positions;
};
