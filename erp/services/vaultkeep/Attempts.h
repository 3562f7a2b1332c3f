#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// Runs the pieces of work of one step so that none can end unnoticed. When the kernel kills the process, for want of
/// memory say, nothing is left that could report it. So each attempt leaves a mark in the home folder before it begins,
/// and takes it back however it ends, also when the service is stopped. A mark that a later process finds is a failure.
class TAttempts {
public:
    /// `step` names the work: "backup".
    TAttempts(const TStepContext& context, QString step) : FContext(context), FStep(std::move(step)) {}

    /// As TStepContext::FailureOf. If a process was killed in this work, that is the failure: it is given once, and the
    /// work begins at the next call. `codigo` is the row that stands for the work, `subject` what the user knows it by.
    std::optional<QString> FailureOf(int codigo, const QString& subject, const std::function<void()>& work) const;
    /// The work is as good as done.
    void Forget(int codigo) const;
    /// When that failure was given. Invalid without one, and again once the work has begun.
    QDateTime KilledAt(int codigo) const;

private:
    QString MarkOf(int codigo) const;

    const TStepContext& FContext;
    const QString FStep;
};
