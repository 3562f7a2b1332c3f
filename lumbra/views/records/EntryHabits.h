#pragma once

#include <QtGlobal>

#include <utility>

class QWidget;

/// How somebody fills in records, as his keys and clicks tell: the form is to do what he expects while he looks at his
/// papers. The fields are those of one form.
class TEntryHabits {
public:
    void Click(QWidget& field);
    /// True for the first text behind a click into the field.
    bool Type(QWidget& field);
    void Delete(QWidget& field);
    /// What he has typed in this record belongs there.
    void GoOnIn(QWidget& field);

    /// Whoever goes from record to record begins in the same field, wherever he has ended, and also where one of them
    /// needed more. Before he has typed anything, he stays in the focused one, if that is a field.
    QWidget* BeginNextRecord(qint64 record, QWidget* focused);
    /// But who looks back at another record in the middle of one goes on where he was when he returns, and who leaves a
    /// new one half typed has its field in mind there too.
    void LeaveRecord(qint64 record, QWidget* focused, bool isHalfTyped);
    void BeginNewRecord();
    /// Behind a record in which he has typed several values, some begin anew, and others go on in the field where they
    /// have ended, as with remarks. Behind one in which he has come to the first value by Tab, some press the same keys
    /// again, and others stay there. That one, while he has clicked nothing.
    QWidget* GetFieldInDoubt(const QWidget& field) const;
    /// In the record before he has typed only elsewhere.
    bool HasPassedHome() const { return FHasPassedHome; }
    /// He has come back to a text that he was typing.
    bool GoesOnWithText() const { return FGoesOnWithText; }
    /// He has typed behind the text that stood there.
    bool AddsText() const { return FAddsText && !FIsElsewhere; }
    /// He has said that he doesn't.
    void ReplaceText() { FAddsText = false; }
    /// He has mended the end of the last record's text with Backspace, which is to do so here, although all is
    /// selected.
    bool MendsEnds() const { return FMendsEnd; }

private:
    struct TLeft {
        qint64 Record = -1;
        QWidget* Field = nullptr;
        bool IsHalfTyped = false;
        bool IsTextOpen = false;
    };

    QWidget* FindFieldInMind(qint64 record);

    QWidget* FHomeField = nullptr;
    bool FIsHomeTyped = false;
    /// Where he has begun to type in the current record, also anew behind a click: Tab leads on from there.
    QWidget* FFirstField = nullptr;
    bool FIsFirstClicked = false;
    /// Until he types. What he has only looked at is not where he begins.
    QWidget* FClickedField = nullptr;
    bool FHasTyped = false;
    bool FHasBeenHome = false;
    bool FHasPassedHome = false;
    bool FAddsText = false;
    /// Of whose text he has deleted some, which doesn't tell whether he adds to others.
    QWidget* FMendedField = nullptr;
    bool FMendsEnd = false;
    /// In a field that he has in mind, and not where he begins.
    bool FIsElsewhere = false;
    /// To which he comes back.
    TLeft FLeft;
    /// The current one, unless the way out of it fails.
    TLeft FLeaving;
    /// Where he has typed last, also in the record before.
    QWidget* FLastField = nullptr;
    QWidget* FFieldInDoubt = nullptr;
    bool FIsBackInHalfTyped = false;
    bool FGoesOnWithText = false;
};
