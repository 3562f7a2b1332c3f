#pragma once

#include "erp/foundation/config/Estacao.h"
#include "erp/tools/common/Controls.h"

class QCheckBox;
class QComboBox;

/// Makes controls that each show and edit one member of a station. A member changes only when the user changes its
/// control, so a stored value that the control cannot show stays as it is. Main thread only; it must not be used
/// after its controls have gone.
class TStationFields {
public:
    TStationFields() = default;
    Q_DISABLE_COPY_MOVE(TStationFields)

    /// After the user has changed a member.
    THandler OnChanged;

    const TModelEstacao& Get() const { return FEstacao; }
    void Show(const TModelEstacao& estacao);

    TEditField* Contract();
    TEditField* Text(QString TModelEstacao::*member);
    /// An empty field stands for `whenEmpty`.
    TEditField* Number(int TModelEstacao::*member, int digits, int whenEmpty);
    QCheckBox* Flag(const QString& caption, QString TModelEstacao::*member, const QString& on = "S",
                    const QString& off = "N");
    QComboBox* Choice(int TModelEstacao::*member, const QList<std::pair<QString, int>>& choices);

private:
    template <class TControl, class TSignal>
    TControl* Bind(TControl* control, TSignal changed, THandler show, THandler take);

    TModelEstacao FEstacao;
    QList<THandler> FShowers;
    bool FShowing = false;
};
