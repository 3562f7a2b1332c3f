#include "lumbra/ui/settings/SettingsFile.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/settings/NamedLines.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QDir>
#include <QLockFile>
#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr auto SettingsFileName = "Settings/Settings.json";
/// Begins the one line of the transfer wizard's state that may hold a password.
const QString ConnectionLine = QStringLiteral("SourceADOConnectionEdit=");
constexpr std::chrono::seconds LongestWaitForLock(5);

using TKeyReplacement = std::function<QString(const QString&)>;

bool HoldsNamedLines(const QString& setting)
{
    return setting == "StoredValues" || setting == "StoredProperties" || setting == "Placements";
}

/// Replaces each key of a database that is not empty, and the wizard's connection string, however deep they lie.
void ReplaceKeys(TJSONValue& value, TJSONAllocator& allocator, const TKeyReplacement& replace)
{
    if (value.IsString() && JSONToString(value).startsWith(ConnectionLine))
        value = StringToJSON(ConnectionLine + replace(JSONToString(value).sliced(ConnectionLine.size())), allocator);
    if (value.IsArray()) {
        for (TJSONValue& element : value.GetArray())
            ReplaceKeys(element, allocator, replace);
    }
    if (!value.IsObject())
        return;
    // Not a range loop: RapidJSON's member iterators cannot be compared in C++20.
    for (rapidjson::SizeType index = 0; index < value.MemberCount(); ++index) {
        auto& member = value.MemberBegin()[index];
        const bool isKey = member.name == "EncryptionKey" || member.name == "DefaultEncryptionKey";
        if (isKey && member.value.IsString() && member.value.GetStringLength() > 0)
            member.value = StringToJSON(replace(JSONToString(member.value)), allocator);
        else
            ReplaceKeys(member.value, allocator, replace);
    }
}

/// For a text that need not be JSON, and may even end in the middle of a key.
QString WithPlainKeysReplaced(const QString& text, const TKeyReplacement& replace)
{
    static const QRegularExpression member(R"((?:EncryptionKey"\s*:\s*"|")" + ConnectionLine +
                                           R"()((?:[^"\\]++|\\.)++))");
    QString result;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : member.globalMatch(text)) {
        const QString written = match.captured(1);
        if (TSecretProtector::IsProtected(written))
            continue;
        const std::optional<TJSONDocument> key = ParseJSON(QString(u'"' + written + u'"').toUtf8());
        result += text.sliced(done, match.capturedStart(1) - done) + replace(key ? JSONToString(*key) : written);
        done = match.capturedEnd(1);
    }
    return result + text.sliced(done);
}

void SetMember(TJSONValue& object, TJSONValue name, TJSONValue value, TJSONAllocator& allocator)
{
    if (FindJSONMember(object, JSONToString(name)))
        object[name] = value;
    else
        object.AddMember(name, value, allocator);
}

} // namespace

TSettingsFile::TSettingsFile(TLumbraSettings& settings, const QString& userDataFolder, const QString& commonDataFolder)
    : FSettings(settings), FUserFileName(QDir(userDataFolder).filePath(SettingsFileName)),
      FCommonFileName(QDir(commonDataFolder).filePath(SettingsFileName)), FKeys(userDataFolder)
{
    FSaveTimer.setSingleShot(true);
    ConnectGuarded(&FSaveTimer, &QTimer::timeout, this, [this] { SaveInBackground(); });
}

void TSettingsFile::LoadSettings()
{
    const QString fileName = QFileInfo::exists(FUserFileName) ? FUserFileName : FCommonFileName;
    try {
        if (QFileInfo::exists(fileName))
            LoadSettingsFromFile(fileName);
    } catch (const Exception& failure) {
        TLogging::Log("The settings cannot be read", failure.Message());
        FUnread = TakeSnapshot().keys();
    }
    FSettings.AfterLoad();
    FStored = TakeSnapshot();
}

void TSettingsFile::LoadSettingsFromFile(const QString& fileName)
{
    std::optional<TJSONDocument> document = ReadDocument(fileName);
    if (!document)
        return;
    ReplaceKeys(*document, document->GetAllocator(), [this](const QString& key) { return FKeys.Plain(key); });
    const TJSONValue& content = GetJSONContent(*document, &FSettings);
    for (const TPropertyInfo& property : ClassOf(&FSettings).Properties()) {
        try {
            const TJSONValue* value = FindJSONMember(content, property.Name());
            if (!value)
                continue;
            JSONToProperty(*value, &FSettings, property);
            // An object may differ by members of a newer version, which must stay in the file.
            if (!value->IsObject() && *value != PropertyToJSON(&FSettings, property, document->GetAllocator()))
                FCorrected.insert(property.Name(), JSONToText(*value));
        } catch (const Exception& failure) {
            TLogging::Log("The setting " + property.Name() + " cannot be read", failure.Message());
            FUnread.append(property.Name());
        }
    }
}

std::optional<TJSONDocument> TSettingsFile::ReadDocument(const QString& fileName) const
{
    std::optional<TJSONDocument> document = ParseJSON(LoadUnicodeTextFromFile(fileName).toUtf8());
    try {
        if (!document)
            throw EConvertError("The text is not JSON");
        GetJSONContent(*document, &FSettings);
        return document;
    } catch (const Exception& failure) {
        TLogging::Log("Damaged settings file " + fileName, failure.Message());
        return std::nullopt;
    }
}

TSettingsFile::TSnapshot TSettingsFile::TakeSnapshot() const
{
    TJSONAllocator allocator;
    TSnapshot snapshot;
    for (const TPropertyInfo& property : ClassOf(&FSettings).Properties())
        snapshot.insert(property.Name(), JSONToText(PropertyToJSON(&FSettings, property, allocator)));
    return snapshot;
}

void TSettingsFile::SaveSettings()
{
    FSaveTimer.stop();
    const QString folder = QFileInfo(FUserFileName).path();
    if (!QDir().mkpath(folder))
        throw Exception("Failed to create folder: " + folder);
    QLockFile lock(FUserFileName + ".lock");
    if (!lock.tryLock(LongestWaitForLock))
        throw EStreamError(Localize("Cannot lock the settings file \"%s\"", FUserFileName));

    TSnapshot current = TakeSnapshot();
    WriteChanges(current);
    FStored = std::move(current);
    FCorrected.clear();
}

void TSettingsFile::WriteChanges(const TSnapshot& current)
{
    const bool exists = QFileInfo::exists(FUserFileName);
    std::optional<TJSONDocument> found = exists ? ReadDocument(FUserFileName) : std::nullopt;
    const QByteArray before = found ? JSONToText(*found) : QByteArray();
    const auto isChanged = [&](const QString& name) { return current.value(name) != FStored.value(name); };

    TJSONAllocator allocator;
    TJSONValue document = found ? TJSONValue(*found, allocator) : ObjectToJSON(&FSettings, allocator);
    for (const TPropertyInfo& property : ClassOf(&FSettings).Properties()) {
        const QString name = property.Name();
        const TJSONValue* inFile = FindJSONMember(document["Value"], name);
        const bool isStillWrong = inFile && FCorrected.contains(name) && FCorrected[name] == JSONToText(*inFile);
        if (!isChanged(name) && !isStillWrong)
            continue;
        TJSONValue value = PropertyToJSON(&FSettings, property, allocator);
        if (inFile && HoldsNamedLines(name))
            MergeNamedLines(value, FStored.value(name), *inFile, allocator);
        SetMember(document["Value"], StringToJSON(name, allocator), std::move(value), allocator);
    }
    ReplaceKeys(document, allocator, [this](const QString& key) { return ProtectedKey(key); });

    const QByteArray after = JSONToText(document);
    if (after == before)
        return;
    if (!found || std::ranges::any_of(FUnread, isChanged)) {
        if (exists)
            KeepCopy();
        FUnread.clear();
    }
    WriteFileBytes(FUserFileName, QByteArray(after + "\r\n"), PrivateToUser);
}

QString TSettingsFile::ProtectedKey(const QString& key) const
{
    return TSecretProtector::IsProtected(key) ? key : FKeys.Protect(key);
}

void TSettingsFile::KeepCopy() const
{
    const QString text = LoadUnicodeTextFromFile(FUserFileName);
    const QString safe = WithPlainKeysReplaced(text, [this](const QString& key) { return ProtectedKey(key); });
    const QString freeName = FreeNameForDamaged(FUserFileName);
    WriteFileBytes(freeName, safe == text ? ReadFileBytes(FUserFileName) : safe.toUtf8(), PrivateToUser);
    TLogging::Log("Settings that could not be read are being replaced; the former file is kept", freeName);
}

void TSettingsFile::SaveAfterChanges(std::chrono::milliseconds delay)
{
    FSaveTimer.setInterval(delay);
    FSettings.AddObserver({this, [this](QObject*, const QString&) {
                               // Not restarted: a steady trickle of changes must not put saving off for ever.
                               if (!FSaveTimer.isActive())
                                   FSaveTimer.start();
                           }});
}

void TSettingsFile::SaveInBackground()
{
    try {
        SaveSettings();
        FLastSaveFailed = false;
    } catch (const Exception& failure) {
        // A full disk would otherwise bring a message after every change.
        if (!std::exchange(FLastSaveFailed, true))
            throw;
        TLogging::Log("The settings still cannot be saved", failure.Message());
    }
}
