#pragma once

#include "erp/tools/common/ToolHome.h"
#include "erp/tools/setwell/stations/RowsPage.h"

class QCheckBox;

/// The tab "Horários": the weekdays and times at which one station is backed up.
class TSchedulePage : public TRowsPage {
public:
    explicit TSchedulePage(TToolHome& home);

    /// Reads the schedules of that station.
    void AtualizarHorarios(const TModelEstacao& estacao);

private:
    QList<TListGrid<TModelHorario>::TColumn> Columns() const;
    QWidget* EditPanel();
    /// Four digits for a whole time, also for "7:15".
    QString Hora() const;
    void BeginWith(const TModelHorario& horario);

    void Incluir();
    void Alterar();
    void Excluir();
    void Gravar();
    void Cancelar();

    TToolHome& FHome;
    TModelEstacao FEstacao;
    /// The row that is being edited, as it is stored; empty for a new one.
    std::optional<TModelHorario> FGravado;
    TListGrid<TModelHorario>* FGrid;
    QList<QCheckBox*> FDays;
    TEditField* FHora = new TEditField;
};
