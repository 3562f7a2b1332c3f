#include "erp/tools/setwell/stations/TimerPage.h"

#include "erp/tools/common/Dialogs.h"
#include "platform/rtl/Text.h"

#include <QLabel>

namespace {

constexpr int MillisecondsPerSecond = 1000;
constexpr int UsualSeconds = 60;

QString ExibirTempo(const TModelTemporizador& row)
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(double(row.Tempo) / MillisecondsPerSecond, 'f', QLocale::FloatingPointShortest);
}

QList<TListGrid<TModelTemporizador>::TColumn> Columns()
{
    return {{{.Caption = "Descrição", .Stretches = true}, [](const auto& row) { return TCell{row.Descricao}; }},
            {{.Caption = "Tempo", .Stretches = true},
             [](const auto& row) { return TCell{ExibirTempo(row) + " Segundos"}; }}};
}

} // namespace

TTimerPage::TTimerPage(TToolHome& home)
    : FHome(home), FGrid(new TListGrid<TModelTemporizador>(Columns())), FCaption(new QLabel)
{
    FSeconds->setObjectName("segundos");
    Arrange(FGrid, Panel(Row({FCaption, FSeconds->ForDigits(6), "segundos", TStretch()})),
            {.Edit = [this] { Alterar(); }, .Save = [this] { GravarTempo(); }, .Cancel = [this] { EndEditing(); }});
    FGrid->SetRows(FHome.DM.Temporizadores.listagem());
}

void TTimerPage::Alterar()
{
    // Another program may have changed the row, or deleted it.
    const int codigo = FGrid->Current().value().Codigo;
    FGrid->SetRows(FHome.DM.Temporizadores.listagem());
    if (!FGrid->GoTo([codigo](const TModelTemporizador& row) { return row.Codigo == codigo; }))
        return Inform("O temporizador foi excluído por outro programa.");
    const TModelTemporizador row = FGrid->Current().value();
    FCaption->setText(row.Descricao == "VAULTKEEP_REINICIAR" ? "Reiniciar apartir" : "Repetir a cada");
    FSeconds->setText(ExibirTempo(row));
    BeginEditing(*FSeconds);
}

void TTimerPage::GravarTempo()
{
    const TModelTemporizador antes = FGrid->Current().value();
    TModelTemporizador depois = antes;
    // A stored fraction of a second can be shown, but not typed.
    if (FSeconds->text() != ExibirTempo(antes))
        depois.Tempo = TryStrToInt64(FSeconds->text()).value_or(UsualSeconds) * MillisecondsPerSecond;
    FHome.Check(FHome.DM.Temporizadores.alterar(antes, depois));
    NoteStored();
    FGrid->SetRows(FHome.DM.Temporizadores.listagem());
    EndEditing();
}
