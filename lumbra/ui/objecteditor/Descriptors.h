#pragma once

#include "lumbra/ui/forms/DialogServices.h"
#include "platform/rtl/Rtti.h"
#include "platform/rtl/StringList.h"

class TObjectViewModel;
class TPropertyEditor;

/// Its handler gets the asking editor, the object being edited and the list to fill.
using TGetItemsEvent = TMethodOf<QObject*, QObject*, TStringList&>;

/// Says how one published property is shown; its view model owns it. Names and the values "True" and "False" of
/// attributes ignore case. These are read:
///  - Page, Group, Label, ShowInEditor, AlignToClient, ReadOnly: the row of a form;
///  - Caption (check box), MultiLine, Syntax, ShowGutter (texts), Min, Max (numbers), Sortable, AllowCopyPaste (lists);
///  - ColumnTitle, ColumnVisible: the column in a list of such objects.
class TProperty {
public:
    TProperty() = default;
    virtual ~TProperty() = default;
    Q_DISABLE_COPY_MOVE(TProperty)

    QString Name;
    /// Takes the place of the look-up by type: `&PropertyEditorOf<TVclMemoPropertyEditor>()`.
    const TPropertyEditor* EditorClass = nullptr;
    /// Supplies the choices of a list when they depend on the object.
    TGetItemsEvent OnGetItems;

    /// Whether an automatic descriptor of the property is of this class. Derived classes hide it.
    static bool HandlesProperty(const TPropertyInfo&) { return true; }
    /// Makes this the automatic descriptor of the property.
    virtual void Initialize(const TPropertyInfo& property);

    TObjectViewModel* GetOwner() const { return FOwner; }

    /// Replaces all attributes by those of a comma text: "Page=General,ReadOnly=True".
    void SetProperties(const QString& commaText) { FAttributes.SetCommaText(commaText); }
    /// Empty for an attribute that is not there.
    QString GetValue(const QString& name) const { return FAttributes.GetValue(name); }
    void SetValue(const QString& name, const QString& value) { FAttributes.SetValue(name, value); }
    /// An attribute that is not there is neither.
    bool IsTrue(const QString& name) const;
    bool IsFalse(const QString& name) const;

private:
    friend class TObjectViewModel;

    TStringList FAttributes;
    TObjectViewModel* FOwner = nullptr;
};

/// Describes a text.
/// With the attribute MultiLine it is edited in a memo.
class TStringProperty : public TProperty {
public:
    static bool HandlesProperty(const TPropertyInfo& property);

    bool GetMultiLine() const { return IsTrue("MultiLine"); }
};

/// Describes a TFileName.
/// Its members set up the dialog behind the button of the row; see IOpenDialog.
class TFileNameProperty : public TProperty {
public:
    static bool HandlesProperty(const TPropertyInfo& property);

    QString DefaultExt;
    QString Title;
    QString Filter;
    QString InitialDir;
    TOpenOptions Options = ofEnableSizing;
};

/// Describes a TDirectoryName.
/// The folder dialog starts in InitialDir while the property is empty.
class TDirectoryNameProperty : public TProperty {
public:
    static bool HandlesProperty(const TPropertyInfo& property);

    QString Title;
    QString InitialDir;
};

/// Base of the descriptors that offer choices.
/// For an enumeration or a set there is one item for each member, in their order.
class TBaseListProperty : public TProperty {
public:
    QStringList Items;
    /// What radio buttons show in place of the items; may be shorter.
    QStringList DisplayValues;

    QString GetDisplayValue(int index) const;
};

/// How many items an open list shows at once.
inline constexpr int PickListRows = 20;

enum TPickListEditorType {
    plRadioGroup,
    /// Any other text may be typed too.
    plDropDown,
    plDropDownList
};

/// Describes an enumeration, or a text that is one of several.
/// The value of a text is the chosen item itself.
class TPickListProperty : public TBaseListProperty {
public:
    static bool HandlesProperty(const TPropertyInfo& property) { return property.Kind() == TTypeKind::Enumeration; }
    void Initialize(const TPropertyInfo& property) override;

    TPickListEditorType EditorType = plRadioGroup;
};

/// Describes a set.
/// Each item is the caption of one check box.
class TCheckListProperty : public TBaseListProperty {
public:
    static bool HandlesProperty(const TPropertyInfo& property) { return property.Kind() == TTypeKind::Set; }
    void Initialize(const TPropertyInfo& property) override;
};

/// Describes a TStringList of names, such as the columns of a key.
/// OnGetItems supplies the names to choose from. It is never chosen automatically.
class TFieldListProperty : public TProperty {
public:
    static bool HandlesProperty(const TPropertyInfo&) { return false; }
};

/// The choice that stands for a value: the one that is spelled alike, else one that differs only in case; or -1.
int IndexOfChoice(const QStringList& choices, const QString& value);
/// Of an enumeration or a set, in declared order.
QStringList MemberNames(const TPropertyInfo& property);
