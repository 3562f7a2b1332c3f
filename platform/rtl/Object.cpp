#include "platform/rtl/Object.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Rtti.h"

void TEndAnnouncer::AnnounceDestruction() noexcept
{
    FDestroying = true;
    // Each watch unlinks itself before it runs, so it may end or start any other.
    while (FFirstWatch)
        FFirstWatch->Fire();
}

QString TObject::ClassName() const
{
    return ClassOf(this).Name();
}

void TEndWatch::Watch(QObject* subject, std::function<void()> onEnd)
{
    Reset();
    if (!subject)
        return;
    FSubject = subject;
    FOnEnd = std::move(onEnd);
    FAnnouncer = dynamic_cast<TEndAnnouncer*>(subject);
    if (!FAnnouncer) {
        FDestroyedConnection = QObject::connect(subject, &QObject::destroyed, [this] { Fire(); });
        return;
    }
    FPrevious = std::exchange(FAnnouncer->FLastWatch, this);
    (FPrevious ? FPrevious->FNext : FAnnouncer->FFirstWatch) = this;
}

void TEndWatch::Reset()
{
    if (FAnnouncer) {
        (FPrevious ? FPrevious->FNext : FAnnouncer->FFirstWatch) = FNext;
        (FNext ? FNext->FPrevious : FAnnouncer->FLastWatch) = FPrevious;
    } else if (FSubject) {
        QObject::disconnect(FDestroyedConnection);
    }
    FSubject = nullptr;
    FAnnouncer = nullptr;
    FPrevious = FNext = nullptr;
    FOnEnd = nullptr;
}

void TEndWatch::Fire() noexcept
{
    const auto onEnd = std::move(FOnEnd);
    Reset();
    if (onEnd)
        Guard(onEnd);
}

bool IsDestroying(const QObject* object)
{
    const auto* announcer = dynamic_cast<const TEndAnnouncer*>(object);
    return announcer && announcer->IsDestroying();
}
