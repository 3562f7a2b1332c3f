#pragma once

#include "platform/data/Field.h"
#include "platform/rtl/Method.h"

#include <QStringList>

enum class TEditorKind { Text, Number, Calculator, Date, DateTime, CheckBox, FixedList, EditableList };

/// How the cells of one column are edited. The sender of both notify events is the grid.
struct TColumnProperties {
    TEditorKind Kind = TEditorKind::Text;
    bool ReadOnly = false;
    /// Web and mail addresses in the text can be clicked.
    bool Hyperlinks = false;

    /// What the two kinds of list offer.
    QStringList Items;
    int DropDownRows = 8;
    /// Before the list opens; the handler may change what it offers.
    TMethodOf<QStringList&> OnInitPopup;

    /// With a handler the cell of the current row has a "…" button. The grid's SelectedField is that cell's.
    TNotifyEvent OnButtonClick;
    /// The user's value has reached the field.
    TNotifyEvent OnChange;
};

/// One column of a data grid. The grid makes its columns anew at every rebuild.
struct TGridColumn {
    int Index = 0;
    QPointer<TField> Field;
    /// A refresh ends the field.
    QString FieldName;
    /// Whether the filter row has an edit for it.
    bool Filtering = true;
    TColumnProperties Properties;
};
