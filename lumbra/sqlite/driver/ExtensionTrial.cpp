#include "lumbra/sqlite/driver/ExtensionTrial.h"

#include "platform/rtl/Localize.h"

#include <QFile>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr auto LongestTrial = 3s;
constexpr auto PollInterval = 1ms;
/// No extension ends a process with this by chance.
constexpr int Survived = 93;

/// In the child, where only this thread lives: whatever another one had locked stays locked for ever.
[[noreturn]] void TryExtension(const TSQLite3Driver& driver, const char* fileName, const char* entryPoint)
{
    // The user is told by us, and not by a crash reporter.
    for (const int crash : {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT, SIGTRAP})
        std::signal(crash, SIG_DFL);
    const rlimit noCoreFile{};
    setrlimit(RLIMIT_CORE, &noCoreFile);

    sqlite3* db = nullptr;
    if (driver.sqlite3_open(":memory:", &db) == SQLITE_OK) {
        driver.sqlite3_enable_load_extension(db, 1);
        driver.sqlite3_load_extension(db, fileName, entryPoint, nullptr);
    }
    _exit(Survived);
}

/// False only if the process has ended in another way than by itself.
bool EndsWell(pid_t child)
{
    int status = 0;
    for (const auto deadline = std::chrono::steady_clock::now() + LongestTrial;
         std::chrono::steady_clock::now() < deadline; std::this_thread::sleep_for(PollInterval)) {
        if (waitpid(child, &status, WNOHANG) == child)
            return WIFEXITED(status) && WEXITSTATUS(status) == Survived;
    }
    kill(child, SIGKILL);
    waitpid(child, &status, 0);
    return true;
}

} // namespace

void CheckExtensionSurvives(const TSQLite3Driver& driver, const QString& fileName, const QString& entryPoint)
{
    const QByteArray file = QFile::encodeName(fileName);
    const QByteArray entry = entryPoint.toUtf8();
    const pid_t child = fork();
    if (child == 0)
        TryExtension(driver, file.constData(), entry.isEmpty() ? nullptr : entry.constData());
    if (child > 0 && !EndsWell(child))
        throw ESQLiteException(
            Localize("The extension was not loaded, because it crashes with this SQLite library: %s", fileName));
}
