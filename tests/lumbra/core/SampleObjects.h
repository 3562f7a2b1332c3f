#pragma once

// Objects like the program's settings, for the tests of observing, copying and storing.

#include "lumbra/core/objects/Collections.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Types.h"

namespace Sample {
Q_NAMESPACE

enum TShape { shRound, shSquare, shFlat };
Q_ENUM_NS(TShape)

enum TEdge { edLeft = 1, edTop = 2, edRight = 4 };
Q_DECLARE_FLAGS(TEdges, TEdge)
Q_DECLARE_OPERATORS_FOR_FLAGS(TEdges)
Q_FLAG_NS(TEdges)
} // namespace Sample

class TSampleItem : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString Name READ GetName WRITE SetName)
public:
    Q_INVOKABLE explicit TSampleItem(QString name = {}) : FName(std::move(name)) {}

    QString GetName() const { return FName; }
    void SetName(const QString& value)
    {
        if (value == "refused")
            throw EConvertError("This name is refused");
        ChangeProperty(FName, value, "Name");
    }

private:
    QString FName;
};

class TSampleFile : public TSampleItem {
    Q_OBJECT
    Q_PROPERTY(TFileName Path MEMBER Path)
public:
    Q_INVOKABLE explicit TSampleFile(QString name = {}) : TSampleItem(std::move(name)) {}

    TFileName Path;
};

class TSampleList : public TZentObjectList<TSampleItem> {
    Q_OBJECT
public:
    Q_INVOKABLE explicit TSampleList(TOwnership ownership = TOwnership::OwnsObjects) : TZentObjectList(ownership) {}

    TSampleItem* AddNamed(const QString& name) { return Add(std::make_unique<TSampleItem>(name)); }
    QStringList Names() const
    {
        QStringList names;
        for (const TSampleItem* item : *this)
            names.append(item->GetName());
        return names;
    }
};

class TSampleSettings : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(int Width MEMBER Width)
    Q_PROPERTY(qint64 Size MEMBER Size)
    Q_PROPERTY(double Zoom MEMBER Zoom)
    Q_PROPERTY(TDateTime Saved MEMBER Saved)
    Q_PROPERTY(bool Visible MEMBER Visible)
    Q_PROPERTY(Sample::TShape Shape MEMBER Shape)
    Q_PROPERTY(Sample::TEdges Edges READ GetEdges WRITE SetEdges)
    Q_PROPERTY(TStringList* Recent READ GetRecent WRITE SetRecent)
    Q_PROPERTY(TZentObjectListBase* Files READ GetFiles WRITE SetFiles)
public:
    Q_INVOKABLE TSampleSettings() = default;

    Sample::TEdges GetEdges() const { return Edges; }
    void SetEdges(Sample::TEdges value) { Edges = value; }
    TStringList* GetRecent() { return &Recent; }
    void SetRecent(const TStringList* value) { Recent.Assign(*value); }
    TZentObjectListBase* GetFiles() { return &Files; }
    void SetFiles(const TZentObjectListBase* value) { Files.CopyFrom(value); }

    /// Gives every property another value than its default.
    void Fill()
    {
        Width = -7;
        Size = 9'007'199'254'740'993;
        Zoom = 0.1;
        Saved = 45000.25;
        Visible = true;
        Shape = Sample::shFlat;
        Edges = Sample::edLeft | Sample::edRight;
        Recent.SetLines({"é😀", ""});
        Files.AddNamed("plain");
        Files.Add(std::make_unique<TSampleFile>("file"))->Path = QString("/tmp/a");
    }

    int Width = 0;
    qint64 Size = 0;
    double Zoom = 1;
    TDateTime Saved;
    bool Visible = false;
    Sample::TShape Shape = Sample::shRound;
    Sample::TEdges Edges;
    TStringList Recent;
    TSampleList Files;
};
