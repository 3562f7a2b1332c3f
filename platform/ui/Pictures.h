#pragma once

// The pictures of menus, bars and trees. They are compiled in as drawings (see pictures.txt), so each one
// serves every size and follows the colours of the look. Main thread only.

#include <QIcon>
#include <QList>
#include <QStringList>

/// Names compare without regard to case. A null icon when there is no such picture.
QIcon FindPicture(const QString& name);
QStringList PictureNames();

/// Numbered icons that are shown at one size.
class TImageList {
public:
    explicit TImageList(int size) : FSize(size) {}

    int GetSize() const { return FSize; }
    int Count() const { return static_cast<int>(FIcons.size()); }
    /// Answers the icon's number.
    int Add(const QIcon& icon);
    /// A null icon for a number that is not in the list, such as -1 for "no picture".
    QIcon GetIcon(int index) const { return FIcons.value(index); }
    void Clear() { FIcons.clear(); }

private:
    int FSize;
    QList<QIcon> FIcons;
};
