#pragma once

// What printed pages are to look like. No command prints yet; these managers only keep the page settings.

#include <QList>
#include <QPageLayout>
#include <QString>

/// The logon name of the current user; raises when the system doesn't know it.
QString GetUserName();

namespace Printing::DX {

/// The printing of controls.
struct TZentPrintManager {
    QPageLayout::Orientation SavedOrientation = QPageLayout::Portrait;
};

} // namespace Printing::DX

namespace Printing::DataSet {

/// The printing of a dataset as a report of one page design.
struct TZentPrintManager {
    QString PageName = "Page1";
    QPageLayout Page{QPageSize(QPageSize::A4), QPageLayout::Portrait, {10, 10, 10, 10}, QPageLayout::Millimeter};
};

} // namespace Printing::DataSet

namespace Printing::SynEdit {

struct THeaderFooterItem {
    int Line;
    Qt::Alignment Alignment;
    /// 0 for the default font's.
    int PointSize;
    /// May hold $TITLE$, $PAGENUM$, $PAGECOUNT$, $DATE$ and $TIME$.
    QString Text;
};

/// The printing of an editor's text.
struct TZentPrintManager {
    TZentPrintManager();

    bool Colors = true;
    QList<THeaderFooterItem> Header;
    QList<THeaderFooterItem> Footer;
};

} // namespace Printing::SynEdit
