#pragma once

#include <QDeadlineTimer>

#include <functional>

class QWidget;
class TDLSQLiteDatabase;

/// Keeps the windows painted during one long command, at most every 50 ms.
/// No control takes input meanwhile, except the button that cancels the command. Main thread only.
class TBreathing {
public:
    explicit TBreathing(QWidget* cancelButton = nullptr) : FCancelButton(cancelButton) {}

    /// Cheap enough to be called thousands of times a second.
    void Breathe();
    /// The next Breathe will paint; a progress bar is worth setting only then, as it paints at once.
    bool IsDue() const { return FNext.hasExpired(); }

private:
    static constexpr std::chrono::milliseconds Interval{50};
    static inline bool FIsBreathing = false;

    QWidget* FCancelButton;
    QDeadlineTimer FNext{Interval};
};

/// Shows the wait cursor, and keeps the windows painted while the connection's statements run.
void RunBreathing(TDLSQLiteDatabase& database, const std::function<void()>& work);
