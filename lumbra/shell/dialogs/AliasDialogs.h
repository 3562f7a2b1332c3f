#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/ui/objecteditor/Context.h"

#include <optional>

// Two questions about aliases, asked through the object editor. Both answer nothing when the user cancels.

/// The answer to the question for a new alias.
/// It lives for one call of PickAlias.
class TPickAlias : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(QString, Alias)
public:
    Q_INVOKABLE TPickAlias() = default;
};

/// Refuses a blank alias and one that is in use.
/// The default one is always accepted: it may be the database's own.
class TPickAliasContext : public TObjectEditorContext {
public:
    QStringList Aliases;
    QString DefaultAlias;

    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) override;
    void Validate(QObject* source, TStringList& errors) override;
    void SetDefault(QObject* source) override;
    int GetValidatorRows() const override { return 1; }
};

/// The choice of one of the attached databases.
/// It lives for one call of SelectAttachedDatabase.
class TSelectAttachedDatabase : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(QString, Alias)
public:
    Q_INVOKABLE TSelectAttachedDatabase() = default;
};

/// Offers the aliases as a fixed list.
/// Nothing else can be chosen, so there is nothing to validate.
class TSelectAttachedDatabaseContext : public TObjectEditorContext {
public:
    QStringList Aliases;

    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) override;
};

std::optional<QString> PickAlias(const QString& proposal, const QStringList& usedAliases);
std::optional<QString> SelectAttachedDatabase(const QStringList& aliases);
