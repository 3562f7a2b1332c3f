#pragma once

#include "lumbra/ui/settings/SettingsInterfaces.h"

#include <QMap>
#include <QSet>
#include <QString>

#include <utility>

class QWidget;
class TEntryHabits;

/// What the user has answered while he was typing records.
struct TRecordAnswers {
    /// What Enter does in other texts, if it begins a line in notes.
    TTextEnterKey EnterKeyInNames = tkAsk;
    /// Fields from which he types each record, also where he has ended in that other one.
    QSet<std::pair<QString, QString>> FirstFields;
    /// Fields in which he has replaced a name by a number, or the like.
    QSet<QString> MixedFields;
    /// Fields in which he has typed on in a value.
    QSet<QString> JoinedFields;
    /// Fields to whose texts he adds from record to record.
    QSet<QString> AddedFields;
    /// Fields in which he has replaced a remark.
    QSet<QString> ReplacedFields;
};

/// Asks about typed texts that have probably come where they don't belong, while they can still be taken back. The
/// fields are those of one form.
class TRecordQuestions {
public:
    TRecordQuestions(QWidget& fields, TEntryHabits& habits, TRecordAnswers& answers)
        : FFields(fields), FHabits(habits), FAnswers(answers)
    {}

    /// A text is about to be typed there.
    void Typing(QWidget& field);
    /// Before the record is stored. False if the user stays in it.
    bool Ask();
    void RecordLeft()
    {
        FClickedInto.clear();
        FTypedOver.clear();
    }

private:
    bool ConfirmField();
    bool ConfirmAddition();
    bool ConfirmLostRemark();
    bool ConfirmReplacements();

    QWidget& FFields;
    TEntryHabits& FHabits;
    TRecordAnswers& FAnswers;
    /// In how many records a field was all that he has typed.
    QMap<QString, int> FTypedAlone;
    /// Into which a click has set the cursor, and not selected the value that stands there.
    QSet<const QWidget*> FClickedInto;
    /// Whose selected text he has typed over.
    QSet<const QWidget*> FTypedOver;
};
