#pragma once

#include "lumbra/core/threads/ThreadTimer.h"
#include "platform/rtl/Component.h"

#include <memory>

namespace FileNotify {
Q_NAMESPACE

enum TZentFileNotifyOption {
    foNotifyFilename = 0x1,
    foNotifyDirname = 0x2,
    foNotifyAttributes = 0x4,
    foNotifySize = 0x8,
    foNotifyLastWrite = 0x10,
    foNotifyLastAccess = 0x20,
    foNotifyCreation = 0x40,
    foNotifySecurity = 0x100
};
Q_DECLARE_FLAGS(TZentFileNotifyOptions, TZentFileNotifyOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TZentFileNotifyOptions)
Q_FLAG_NS(TZentFileNotifyOptions)
} // namespace FileNotify
using FileNotify::TZentFileNotifyOption;
using FileNotify::TZentFileNotifyOptions;
using enum FileNotify::TZentFileNotifyOption;

class TChangeWatch;

/// Fires OnChanged, on the thread that created it, when a folder or one file has changed; a burst of changes
/// gives one event. The file is never opened, so this process's locks on it stay. What cannot be watched is
/// logged and never reported. Changed properties take effect at the next Start.
class TZentFileNotification : public TComponent {
    Q_OBJECT
    Q_PROPERTY(TNotifyEvent OnChanged MEMBER OnChanged)
    Q_PROPERTY(FileNotify::TZentFileNotifyOptions Options READ GetOptions WRITE SetOptions)
    Q_PROPERTY(bool Subtree READ GetSubtree WRITE SetSubtree)
    Q_PROPERTY(QString Directory READ GetDirectory WRITE SetDirectory)
    Q_PROPERTY(QString FileName READ GetFileName WRITE SetFileName)
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
public:
    Q_INVOKABLE explicit TZentFileNotification(QObject* owner = nullptr);
    ~TZentFileNotification() override;

    TNotifyEvent OnChanged;

    TZentFileNotifyOptions GetOptions() const { return FOptions; }
    void SetOptions(TZentFileNotifyOptions value) { FOptions = value; }
    bool GetSubtree() const { return FSubtree; }
    void SetSubtree(bool value) { FSubtree = value; }
    /// Setting one of Directory and FileName clears the other.
    QString GetDirectory() const { return FDirectory; }
    void SetDirectory(const QString& value);
    QString GetFileName() const { return FFileName; }
    void SetFileName(const QString& value);
    bool GetEnabled() const { return FStarted; }
    void SetEnabled(bool value);

    /// No change made after this has returned is missed.
    void Start();
    void Stop();

protected:
    virtual void DoChanged() { OnChanged(this); }

private:
    void BurstEnded(QObject* sender);

    TZentFileNotifyOptions FOptions = foNotifyFilename | foNotifyDirname | foNotifyLastWrite;
    bool FSubtree = false;
    bool FStarted = false;
    QString FDirectory;
    QString FFileName;
    TThreadTimer FFileNotifyTimer;
    std::unique_ptr<TChangeWatch> FWatch;
};
