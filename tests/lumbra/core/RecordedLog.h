#pragma once

#include "lumbra/core/logging/Logging.h"

#include <QStringList>

#include <mutex>

/// Switches logging on for as long as it lives, and keeps the lines.
class TRecordedLog final : public ILogger {
public:
    TRecordedLog()
    {
        TLogging::RegisterLogger(this);
        TLogging::SetEnabled(true);
    }
    ~TRecordedLog() override
    {
        TLogging::SetEnabled(false);
        TLogging::UnregisterLogger(this);
    }

    void Log(const QString& message, const QString& params) override
    {
        const std::scoped_lock lock(FLock);
        FLines.append(params.isEmpty() ? message : message + " | " + params);
    }

    QStringList Lines() const
    {
        const std::scoped_lock lock(FLock);
        return FLines;
    }

private:
    mutable std::mutex FLock;
    QStringList FLines;
};
