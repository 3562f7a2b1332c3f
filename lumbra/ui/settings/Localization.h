#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "platform/rtl/StringList.h"

#include <QHash>

inline const QString EnglishLanguage = QStringLiteral("English");

/// The translations of the program's texts, whose English form is their identifier. Identifiers and languages
/// compare without regard to case. It is filled at start-up, before other threads run; then any thread may ask.
class TLocalizer : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(TStringList* Languages READ GetLanguages)
    Q_PROPERTY(QString Language READ GetLanguage WRITE SetLanguage)
public:
    TLocalizer();

    /// Sorted; English and those that the files name.
    TStringList* GetLanguages() { return &FLanguages; }
    QString GetLanguage() const { return FLanguage; }
    /// One that no file has, so load first, means English.
    void SetLanguage(const QString& value);

    /// Reads every *.lng file of the folder. A file that cannot be read and a text that is there already are
    /// passed over, with a line in the log.
    void LoadLanguages(const QString& folder);
    /// Raises for a text that the language has already. An empty translation is not kept.
    void RegisterText(const QString& language, const QString& textId, const QString& text);

    /// A missing translation shows, for translators to find: as the English entry in capitals, or else as
    /// "###" around the identifier in capitals.
    QString Localize(const QString& textId) const;

private:
    using TKey = std::pair<QString, QString>;

    static TKey KeyOf(const QString& language, const QString& textId);
    void LoadLanguageFile(const QString& fileName);

    TStringList FLanguages;
    QString FLanguage = EnglishLanguage;
    QHash<TKey, QString> FDictionary;
};
