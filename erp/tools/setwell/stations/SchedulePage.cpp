#include "erp/tools/setwell/stations/SchedulePage.h"

#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/stations/StationRules.h"

#include <QCheckBox>
#include <QTime>

namespace {

struct TWeekday {
    const char* Caption;
    const char* Title;
    QString TModelHorario::*Flag;
};

constexpr TWeekday Weekdays[] = {
    {"Segunda", "Segunda-feira", &TModelHorario::Segunda}, {"Terça", "Terça-feira", &TModelHorario::Terca},
    {"Quarta", "Quarta-feira", &TModelHorario::Quarta},    {"Quinta", "Quinta-feira", &TModelHorario::Quinta},
    {"Sexta", "Sexta-feira", &TModelHorario::Sexta},       {"Sábado", "Sábado", &TModelHorario::Sabado},
    {"Domingo", "Domingo", &TModelHorario::Domingo}};

constexpr const char* StoredTime = "HHmm";
constexpr const char* InvalidTime = "Horário inválido, favor verificar!";

bool IsTimeOfDay(const QString& digits)
{
    return digits.size() == 4 && QTime::fromString(digits, StoredTime).isValid();
}

/// Older rows are stored with the colon.
QString ShownTime(const QString& stored)
{
    return stored.contains(':') ? stored : QString(stored).insert(2, ':');
}

/// After a click the time is typed. Who changes days with the keyboard goes on from the day.
class TDayBox : public QCheckBox {
public:
    TDayBox(const QString& caption, QWidget* time) : QCheckBox(caption), FTime(time) {}

protected:
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        QCheckBox::mouseReleaseEvent(event);
        FTime->setFocus();
    }

private:
    QWidget* FTime;
};

} // namespace

TSchedulePage::TSchedulePage(TToolHome& home) : FHome(home), FGrid(new TListGrid<TModelHorario>(Columns()))
{
    Arrange(FGrid, EditPanel(),
            {.Insert = [this] { Incluir(); },
             .Edit = [this] { Alterar(); },
             .Delete = [this] { Excluir(); },
             .Save = [this] { Gravar(); },
             .Cancel = [this] { Cancelar(); }});
}

QList<TListGrid<TModelHorario>::TColumn> TSchedulePage::Columns() const
{
    QList<TListGrid<TModelHorario>::TColumn> columns;
    columns.append({{"Código"}, [](const TModelHorario& row) { return TCell{QString::number(row.Codigo)}; }});
    for (const TWeekday& day : Weekdays)
        columns.append({{day.Title}, [day](const TModelHorario& row) { return YesNoPicture(row.*day.Flag == "S"); }});
    columns.append({{.Caption = "Horário", .Alignment = Qt::AlignHCenter},
                    [](const TModelHorario& row) { return TCell{ShownTime(row.Horario)}; }});
    columns.append({{.Caption = "Sistema", .Stretches = true},
                    [this](const TModelHorario&) { return TCell{FEstacao.identificarSistema()}; }});
    return columns;
}

QWidget* TSchedulePage::EditPanel()
{
    QBoxLayout* days = Row({});
    for (const TWeekday& day : Weekdays)
        days->addWidget(FDays.emplace_back(new TDayBox(day.Caption, FHora)));
    FHora->WithWidth(5)->setInputMask("99:99; ");
    FHora->OnExit = [this] { return Hora().isEmpty() || IsTimeOfDay(Hora()) ? QString() : QString(InvalidTime); };
    return Panel(Row({days, TStretch(), "Horário", FHora}));
}

QString TSchedulePage::Hora() const
{
    QString time = FHora->text();
    if (time.indexOf(':') == 1)
        time.prepend('0');
    return time.remove(':');
}

void TSchedulePage::AtualizarHorarios(const TModelEstacao& estacao)
{
    FEstacao = estacao;
    FGrid->SetRows(FHome.DM.Horarios.listagem(FEstacao));
}

void TSchedulePage::BeginWith(const TModelHorario& horario)
{
    for (int index = 0; const TWeekday& day : Weekdays)
        FDays[index++]->setChecked(horario.*day.Flag == "S");
    FHora->setText(ShownTime(horario.Horario));
    BeginEditing(*FHora);
}

void TSchedulePage::Incluir()
{
    TModelHorario horario{.Horario = QTime::currentTime().addSecs(60).toString(StoredTime)};
    for (const TWeekday& day : Weekdays)
        horario.*day.Flag = "S";
    FGravado.reset();
    BeginWith(horario);
}

void TSchedulePage::Alterar()
{
    // Another program may have changed the row, or deleted it.
    const int codigo = FGrid->Current().value().Codigo;
    AtualizarHorarios(FEstacao);
    if (!FGrid->GoTo([codigo](const TModelHorario& row) { return row.Codigo == codigo; }))
        return Inform("O horário foi excluído por outro programa.");
    FGravado = FGrid->Current();
    BeginWith(*FGravado);
}

void TSchedulePage::Excluir()
{
    const int codigo = FGrid->Current().value().Codigo;
    if (!Confirm("Confirma a exclusão do horário?"))
        return;
    FHome.Check(FHome.DM.Horarios.deletarPorCodigo(codigo));
    NoteStored();
    AtualizarHorarios(FEstacao);
    FGrid->setFocus();
    FHome.Log.Registra("BtnHoraExcluirClick();");
    FHome.Check(AtualizarMonitoramento(FHome.DM));
}

void TSchedulePage::Gravar()
{
    if (!IsTimeOfDay(Hora())) {
        FHora->setFocus();
        return Inform(InvalidTime);
    }
    TModelHorario horario{.Horario = Hora()};
    for (int index = 0; const TWeekday& day : Weekdays)
        horario.*day.Flag = FDays[index++]->isChecked() ? "S" : "N";
    FHome.Check(FGravado ? FHome.DM.Horarios.alterar(*FGravado, horario)
                         : FHome.DM.Horarios.inserir(FEstacao, horario));
    NoteStored();
    AtualizarHorarios(FEstacao);
    if (!FGravado)
        FGrid->selectRow(FGrid->model()->rowCount() - 1);
    EndEditing();
    FHome.Check(AtualizarMonitoramento(FHome.DM));
}

void TSchedulePage::Cancelar()
{
    if (Confirm("Deseja cancelar?"))
        EndEditing();
}
