#pragma once

class QWidget;
class TZentDBRichEdit;

/// How somebody fills in records, as the keys and clicks tell that lead him from field to field: the form is to do what
/// he expects while he looks at his papers. The fields are those of one form.
class TEntryHabits {
public:
    void BeginForm();
    /// The form has chosen the field.
    void BeginRecord();
    /// Behind the last field of a new one.
    void EndRecord() { FTabEndsRecord = FWay == TWay::Tab; }
    void GoOnByEnter();
    void GoOnByTab() { FWay = TWay::Tab; }
    void BeginLine() { FWay = TWay::Mouse; }
    /// Whoever goes on with a stored note adds lines to it, however he types new records.
    void Click(QWidget& field, bool isStoredNote);
    void Type(QWidget& field);

    /// Who goes from field to field with Enter leaves a text with it too: what he types next would become a line of it.
    /// Who goes there with Tab or the mouse expects another line, and so does anybody who has just set the cursor in
    /// the text.
    bool DoesEnterLeadOn(const TZentDBRichEdit& text, bool endsNewRecord) const;
    /// Whoever goes from record to record begins in the same field, wherever he has ended, and also where one of them
    /// needed more. Null before he has typed or clicked anywhere.
    QWidget* BeginNextRecord();
    /// He has typed behind the text that stood there.
    bool AddsText() const { return FAddsText; }

private:
    /// Nobody knows before he has left the first field, and one Enter is no habit.
    enum class TWay { Unknown, OneEnter, Enter, Tab, Mouse };

    TWay FWay = TWay::Unknown;
    bool FTabEndsRecord = false;
    QWidget* FHomeField = nullptr;
    /// In the current record.
    QWidget* FFirstField = nullptr;
    bool FHasTyped = false;
    bool FHasBeenHome = false;
    bool FAddsText = false;
};
