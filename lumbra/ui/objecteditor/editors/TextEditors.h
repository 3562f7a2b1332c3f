#pragma once

#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"

class TZentEdit;

// The editors of what is typed.

/// A text of one line.
/// Each key reaches the buffer.
class TVclStringPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override { AddEdit(row); }
    static TPropertyEditorHelper& AddEdit(const TEditorRow& row);
};

/// A TFileName, with a button for the file dialog.
/// It needs a TFileNameProperty.
class TVclFileNamePropertyEditor : public TVclStringPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// A TDirectoryName, with a button for the folder dialog.
/// It needs a TDirectoryNameProperty.
class TVclDirectoryNamePropertyEditor : public TVclStringPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// A text of several lines, or a TStringList.
/// With the attribute Syntax it is a text editor, which colours "SQL".
class TVclMemoPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;
    int GetHeightUnits(const TProperty&) const override { return 10; }

protected:
    void Build(const TEditorRow& row) const override;
};

/// A list of names, which only its button changes.
/// That opens the field chooser, or a prompt when there are no names to choose from.
class TVclFieldListPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// An integer of 32 or 64 bits, between the attributes Min and Max.
/// It reaches the buffer when its edit ends: setters bring numbers within their limits, and a half-typed one is not.
class TVclIntegerPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};
