#include "lumbra/ui/editor/ReportLink.h"

QStringList TdxCustomSynEditReportLink::GetStrings() const
{
    QStringList strings;
    for (int line = 1; FEditor && line <= FEditor->GetLines().Count(); ++line)
        strings << FEditor->GetLines().Line(line);
    // The break at the end of a text begins no line that should be printed.
    if (!strings.isEmpty() && strings.last().isEmpty())
        strings.removeLast();
    return strings;
}
