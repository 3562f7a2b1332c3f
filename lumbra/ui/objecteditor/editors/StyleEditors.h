#pragma once

#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"

// The editors of how things look.

/// A TColor.
/// Its list has the named colours and an entry for any other.
class TVclColorPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;

protected:
    void Build(const TEditorRow& row) const override;
};

/// A TFont: its name and size, a sample, and a button for the font dialog.
/// What that dialog doesn't know of a font keeps its value.
class TVclFontPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;
    int GetHeightUnits(const TProperty&) const override { return 4; }

protected:
    void Build(const TEditorRow& row) const override;
};

/// The row of a TZentSyntaxHighlighterList, whose items a grid can't show.
/// It has a Modify button, to which nothing is attached.
class TVclHighlighterListPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;
    int GetHeightUnits(const TProperty&) const override { return 10; }

protected:
    void Build(const TEditorRow& row) const override;
};
