#pragma once

#include "lumbra/views/completion/Proposals.h"
#include "platform/rtl/Method.h"

#include <QCompleter>
#include <QEvent>

/// The list that drops down at an editor's caret: category and name of those items that begin with the typed word.
/// The editor keeps the keyboard, and the list closes as soon as the user turns to anything else. Main thread only.
class TProposalPopup : public QCompleter {
    Q_OBJECT
public:
    enum class TSelection { None, Best };

    TProposalPopup();

    /// The user has clicked the selected item.
    TMethodOf<> OnClick;

    void SetItems(QList<Completion::TProposalItem> items);
    /// Below `place`, which is in the editor's coordinates. Closes when no item matches.
    void Show(QWidget& editor, QRect place, QStringView input, TSelection selection);
    void Close();
    bool IsOpen() const;
    /// False for a key that is left to the editor. Only the down arrow enters a list in which nothing is selected.
    bool MoveSelection(QKeyCombination key);

    const QList<Completion::TProposalItem>& ShownItems() const;
    std::optional<Completion::TProposalItem> SelectedItem() const;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class TModel;

    bool TurnsAway(const QObject& receiver, QEvent::Type type) const;

    QList<Completion::TProposalItem> FItems;
    TModel* FModel;
};
