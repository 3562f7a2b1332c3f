#include "lumbra/shell/sql/ScriptFile.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/ui/settings/StoredKeys.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QDir>
#include <QRegularExpression>

namespace {

QString UntitledFolder(const QString& dataFolder = GetUserDataFolder())
{
    return dataFolder + "Settings/";
}

/// 0 for any other name than that of an untitled script.
qint64 UntitledNumber(const QString& fileName)
{
    static const QRegularExpression pattern(R"(^Query_(\d+)\.sql$)");
    return pattern.match(QFileInfo(fileName).fileName()).captured(1).toLongLong();
}

size_t DigestOf(const QString& fileName)
{
    return qHash(ReadFileBytes(fileName));
}

bool IsUntitledIn(const QString& folder, const QFileInfo& file)
{
    return UntitledNumber(file.fileName()) > 0 && file.absoluteDir() == QDir(folder);
}

/// For a file that the user has not asked for: encryption keys are protected in it, and all else stays readable.
QString WithProtectedKeys(const QString& script)
{
    const TStoredKeys keys(GetUserDataFolder());
    return ReplaceKeys(script, [&](const QString& key) { return QuotedStr(keys.Protect(key)); });
}

QString WithPlainKeys(const QString& stored)
{
    const TStoredKeys keys(GetUserDataFolder());
    return ReplaceKeys(stored, [&](const QString& key) {
        const QString content = key.mid(1, key.size() - 2);
        const QString plain = keys.Plain(content);
        return plain == content ? key : plain;
    });
}

/// Exclusively: another program may be looking for a free number just now.
QString CreateUntitledFile(const QString& text)
{
    ForceFolder(UntitledFolder());
    for (int number = 1;; ++number) {
        QFile file(UntitledFolder() + Format("Query_%d.sql", number));
        if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly, PrivateToUser)) {
            if (file.exists())
                continue;
            throw EStreamError(Localize("Cannot create file \"%s\". %s", file.fileName(), file.errorString()));
        }
        auto removeEmptyFile = qScopeGuard([&] { file.remove(); });
        SaveTextToFile(WithProtectedKeys(text), file.fileName());
        removeEmptyFile.dismiss();
        return file.fileName();
    }
}

/// A zero or half a character comes from a file of another kind, even where its bytes can be decoded.
bool IsPlainText(const QString& text)
{
    return text.isValidUtf16() && !text.contains(QChar::Null);
}

} // namespace

QStringList ListUntitledScripts()
{
    QStringList files;
    for (const QString& name : QDir(UntitledFolder()).entryList(QDir::Files)) {
        if (UntitledNumber(name) > 0)
            files.append(UntitledFolder() + name);
    }
    std::ranges::sort(files, {}, UntitledNumber);
    return files;
}

bool IsBlankText(QStringView text)
{
    return std::ranges::all_of(text, [](QChar c) { return c <= u' '; });
}

bool TScriptFile::WouldDamage(const QString& fileName) const
{
    return !FHoldsScript && IsOwnFile(fileName);
}

bool TScriptFile::HasChanged(const QString& fileName) const
{
    return IsOwnFile(fileName) && QFileInfo::exists(fileName) && DigestOf(fileName) != FFileDigest;
}

bool TScriptFile::IsOwnFile(const QString& fileName) const
{
    return !FFileName.isEmpty() && QFileInfo(fileName) == QFileInfo(FFileName);
}

QString TScriptFile::Load(const QString& fileName)
{
    const QFileInfo file(fileName);
    const size_t digest = DigestOf(fileName);
    const TLoadedText loaded = LoadTextFromFile(fileName);
    if (QFileInfo(FUntitledFile) != file)
        DeleteUntitledFile();

    const bool isOwn = IsUntitledIn(UntitledFolder(), file);
    const bool isUntitled = isOwn || IsUntitledIn(UntitledFolder(GetCommonDataFolder()), file);
    FFileName = isUntitled ? QString() : file.absoluteFilePath();
    FFileDigest = digest;
    FUntitledFile = isOwn ? file.absoluteFilePath() : QString();
    FUntitledText = isOwn ? WithPlainKeys(loaded.Text) : QString();
    FHoldsPlainKeys = isOwn && FUntitledText == loaded.Text && HoldsKey(loaded.Text);
    FEncoding = loaded.Encoding;
    FHoldsScript = IsSQLScriptFile(fileName) && !loaded.IsLossy && IsPlainText(loaded.Text);
    return isOwn ? FUntitledText : loaded.Text;
}

void TScriptFile::Save(const QString& text, const QString& fileName)
{
    const QFileInfo file(fileName);
    ForceFolder(file.absolutePath());
    FEncoding = SaveTextToFile(text, fileName, FEncoding);
    FFileName = file.absoluteFilePath();
    FFileDigest = DigestOf(fileName);
    FHoldsScript = true;
    if (QFileInfo(FUntitledFile) == file)
        FUntitledFile.clear();
    DeleteUntitledFile();
}

void TScriptFile::SaveUntitled(const QString& text)
{
    if (IsBlankText(text))
        return DeleteUntitledFile();
    const bool isUnchanged = !FUntitledFile.isEmpty() && text == FUntitledText && !FHoldsPlainKeys;
    // An untitled script that another program has dropped stays dropped. The copy of a text that has a file of its own
    // is made anew: the text is still on show here.
    if (isUnchanged && (FFileName.isEmpty() || OwnsUntitledFile()))
        return;
    if (OwnsUntitledFile())
        SaveTextToFile(WithProtectedKeys(text), FUntitledFile);
    else
        FUntitledFile = CreateUntitledFile(text);
    FUntitledText = text;
    FHoldsPlainKeys = false;
}

void TScriptFile::DeleteUntitledFile()
{
    if (QFile file(FUntitledFile); OwnsUntitledFile() && !file.remove())
        throw EStreamError(Localize("Cannot delete file \"%s\". %s", FUntitledFile, file.errorString()));
    FUntitledFile.clear();
    FUntitledText.clear();
}

bool TScriptFile::OwnsUntitledFile() const
{
    return QFileInfo(FUntitledFile).isFile() && WithPlainKeys(LoadTextFromFile(FUntitledFile).Text) == FUntitledText;
}
