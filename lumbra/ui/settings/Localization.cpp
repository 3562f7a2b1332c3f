#include "lumbra/ui/settings/Localization.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QDir>

namespace {

QString ValueOf(const QString& line)
{
    const QString value = Trim(line.section(u'=', 1));
    const bool quoted = value.size() >= 2 && value.startsWith(u'"') && value.endsWith(u'"');
    return quoted ? value.sliced(1, value.size() - 2) : value;
}

/// A bad language file must not keep the program from starting.
template <class Step>
void LoggingFailure(const QString& fileName, Step step)
{
    try {
        step();
    } catch (const Exception& failure) {
        TLogging::Log("Passed over in language file " + fileName, failure.Message());
    }
}

} // namespace

TLocalizer::TLocalizer()
{
    FLanguages.SetSorted(true);
    FLanguages.Add(EnglishLanguage);
    FLanguages.OnChange = [this](QObject*) { NotifyPropertyChanged("Languages"); };
}

void TLocalizer::SetLanguage(const QString& value)
{
    const int index = FLanguages.IndexOf(value);
    ChangeProperty(FLanguage, index >= 0 ? FLanguages.Get(index) : EnglishLanguage, "Language");
}

void TLocalizer::LoadLanguages(const QString& folder)
{
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.lng"}, QDir::Files))
        LoggingFailure(file.fileName(), [&] { LoadLanguageFile(file.filePath()); });
}

void TLocalizer::LoadLanguageFile(const QString& fileName)
{
    QString language;
    QString textId;
    for (const QString& line : SplitLines(LoadUnicodeTextFromFile(fileName))) {
        if (line.startsWith("Language") && language.isEmpty()) {
            language = ValueOf(line);
            if (!language.isEmpty())
                FLanguages.Add(language);
        } else if (line.startsWith("TextID")) {
            textId = ValueOf(line);
        } else if (line.startsWith("Text") && !language.isEmpty() && !textId.isEmpty()) {
            LoggingFailure(fileName, [&] { RegisterText(language, std::exchange(textId, {}), ValueOf(line)); });
        }
    }
}

void TLocalizer::RegisterText(const QString& language, const QString& textId, const QString& text)
{
    const TKey key = KeyOf(language, textId);
    if (FDictionary.contains(key))
        throw Exception(Format("Text already exists in dictionary: %s %s", textId, language));
    if (!text.isEmpty())
        FDictionary.insert(key, text);
}

QString TLocalizer::Localize(const QString& textId) const
{
    if (const auto translated = FDictionary.find(KeyOf(FLanguage, textId)); translated != FDictionary.end())
        return *translated;
    if (FLanguage == EnglishLanguage || textId.isEmpty())
        return textId;
    const auto english = FDictionary.find(KeyOf(EnglishLanguage, textId));
    return english != FDictionary.end() ? english->toUpper() : "###" + textId.toUpper() + "###";
}

TLocalizer::TKey TLocalizer::KeyOf(const QString& language, const QString& textId)
{
    return {LowerCase(language), LowerCase(textId)};
}
