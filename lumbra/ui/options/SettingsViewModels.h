#pragma once

#include "lumbra/ui/objecteditor/ObjectViewModel.h"

/// The Options page: which settings of TLumbraSettings it shows, on which page and under which label.
/// Creating one searches for SQLite libraries.
class TLumbraSettingsViewModel : public TObjectViewModel {
public:
    TLumbraSettingsViewModel();

private:
    void DescribeWindow();
    void DescribeData();
    void DescribeGrids();
    void DescribeCode();
    void DescribeSystem();

    /// The rows that follow stand there. All captions are passed translated.
    void BeginGroup(const QString& page, const QString& group);
    template <class Descriptor = TProperty>
    Descriptor& AddRow(const QString& name, const QString& label = {}, const QString& properties = {});
    TPickListProperty& AddChoices(const QString& name, const QString& label, TPickListEditorType type,
                                  const QStringList& choices);

    QString FPage;
    QString FGroup;
};

/// A type mapping, as a row of its list and in its dialog.
/// The data types on offer are those that tables and queries can hold.
class TTypeMappingViewModel : public TObjectViewModel {
public:
    TTypeMappingViewModel();
};

/// A file association, as a row of its list and in its dialog.
/// The desktop hears of it only when the options are applied.
class TFileAssociationViewModel : public TObjectViewModel {
public:
    TFileAssociationViewModel();
};

/// Registers the three view models. Comes after StartObjectEditor.
void StartOptions(TStartup& startup);
