#include "erp/foundation/CodeList.h"

#include <QStringList>

QString InCodes(const QString& column, const QList<qint64>& codes)
{
    // Firebird refuses a list of more than 1,500.
    constexpr qsizetype LongestList = 1000;
    QStringList terms;
    for (qsizetype start = 0; start < codes.size(); start += LongestList) {
        QStringList numbers;
        for (const qint64 code : codes.mid(start, LongestList))
            numbers << QString::number(code);
        terms << column + " in (" + numbers.join(',') + ')';
    }
    return terms.isEmpty() ? "(1 = 0)" : '(' + terms.join(" or ") + ')';
}

QHash<qint64, QList<TFirebirdRow>> RowsByCode(const TFirebirdRows& rows, const QString& column)
{
    const qsizetype index = rows.ColumnIndex(column);
    QHash<qint64, QList<TFirebirdRow>> groups;
    for (const TFirebirdRow row : rows)
        groups[row.Field(index).AsInt64()] << row;
    return groups;
}
