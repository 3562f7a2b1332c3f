#pragma once

#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"

// The editors of what is chosen.

/// A Boolean.
/// The attribute Caption stands beside its check box.
class TVclBooleanPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// Base of the editors with one button below the other.
/// The descriptor has an item for each of them.
class TVclButtonListEditor : public TVclPropertyEditor {
public:
    int GetHeightUnits(const TProperty& descriptor) const override;
    bool RequiresSeparators() const override { return true; }
};

/// A set, with a check box for each member.
/// It needs a TCheckListProperty.
class TVclCheckListPropertyEditor : public TVclButtonListEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// An enumeration or a text as radio buttons.
/// None is checked for a value that is not among the items.
class TVclRadioPropertyEditor : public TVclButtonListEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// An enumeration or a text as a list that drops down. It needs a TPickListProperty, whose OnGetItems is asked
/// each time the list opens.
class TVclComboPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};
