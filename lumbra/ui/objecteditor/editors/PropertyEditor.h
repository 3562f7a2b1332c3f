#pragma once

#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/objecteditor/layout/VclHelper.h"

#include <QBoxLayout>

/// The row that an editor is asked to fill.
struct TEditorRow {
    const TPropertyInfo& Property;
    const TProperty& Descriptor;
    QWidget& Panel;
    TVclHelper& View;

    bool IsReadOnly() const { return Descriptor.IsTrue("ReadOnly") || !Property.IsWritable(); }
    QBoxLayout& Layout() const { return static_cast<QBoxLayout&>(*Panel.layout()); }

    /// Gives the control the width that is left.
    void Fill(QWidget& control) const;
    /// The same for a control of one line. It heeds the wheel only while it has the focus: else a page that
    /// scrolls would change all that passes under the pointer.
    void FillWithEdit(QWidget& edit) const;
    /// A square "..." at the right end, hidden in a row that is read-only.
    TZentButton& AddSmallButton() const;
};

/// Base of the editors that are made of widgets.
/// The label, if the row has one, is there before them.
class TVclPropertyEditor : public TPropertyEditor {
public:
    /// The least height of the row, in heights of a text box.
    virtual int GetHeightUnits(const TProperty&) const { return 1; }

    void AddPropertyEditor(const TPropertyInfo& property, const TProperty& descriptor, QObject& container,
                           TObjectEditorHelper& helper) const final;

protected:
    virtual void Build(const TEditorRow& row) const = 0;
};

/// Keeps the controls of a row and one property of the buffer in step; the view's helper owns it.
/// Controls report changes from code like those of the user, so what they report while they are being told
/// the value is not written. A row that is read-only never writes.
class TPropertyEditorHelper : public TEditorHelper {
public:
    using TShow = std::function<void(TPropertyEditorHelper&)>;

    /// `show` puts the value into the controls.
    TPropertyEditorHelper(const TEditorRow& row, TShow show);

    QVariant GetValue() const { return FProperty.GetValue(GetSource()); }
    QString GetText() const;
    qint64 GetOrdinal() const { return FProperty.GetOrdinal(GetSource()); }
    QObject* GetObject() const { return FProperty.GetObject(GetSource()); }

    void ShowValue();
    /// Afterwards the controls show what the setter has kept. An object is passed for the setter to copy.
    void Write(const QVariant& value);
    /// For each key of a text: the controls are left as the user has them.
    void WriteTyped(const QVariant& value);
    /// Writes the answer of a dialog, unless that gives none or the view has got another buffer meanwhile.
    void WriteAnswer(const std::function<std::optional<QVariant>()>& ask);

protected:
    void AddBindings() override;
    void RemoveBindings() override;

private:
    void SourceChanged(QObject* sender, const QString& propertyName);

    const TPropertyInfo& FProperty;
    TShow FShow;
    bool FReadOnly;
    bool FBusy = false;
};

/// A caption in which "&" marks nothing.
QString LiteralCaption(QString text);
