#pragma once

#include <QObject>

/// Where long work says how far it is, without knowing who shows that. Main thread only.
class IProgress {
public:
    virtual ~IProgress() = default;
    /// Value and total are 0 where they are not known.
    virtual void DoProgress(const QString& message, qint64 value, qint64 total) = 0;
};
Q_DECLARE_INTERFACE(IProgress, "{51F8614E-D55E-4FE2-8A52-14813A9975A8}")

/// The receiver that was set, or one that shows nothing.
IProgress& GetProgress();
/// The receiver is not owned: it sets null before it goes.
void SetProgress(IProgress* receiver);
