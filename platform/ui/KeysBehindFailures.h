#pragma once

#include <QObject>

/// Drops the keys that were pressed before their user could learn of a failure. While a store waits in vain for a
/// locked file, whoever enters a list types on without looking: the next value would replace the refused one, and those
/// behind it values that nobody has chosen. Watches the whole application while it lives; main thread only.
class TKeysBehindFailures : public QObject {
public:
    TKeysBehindFailures();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
};
