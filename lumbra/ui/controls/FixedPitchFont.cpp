#include "lumbra/ui/controls/FixedPitchFont.h"

#include <QFontDatabase>
#include <QFontInfo>
#include <QStringList>

QFont FixedPitchFont(const QFont& font)
{
    if (QFontInfo(font).fixedPitch())
        return font;
    QFont fixed = font;
    fixed.setFamilies({QFontDatabase::systemFont(QFontDatabase::FixedFont).family(), "monospace"});
    fixed.setStyleHint(QFont::TypeWriter, font.styleStrategy());
    fixed.setFixedPitch(true);
    return fixed;
}
