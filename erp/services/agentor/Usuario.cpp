#include "erp/services/agentor/Usuario.h"

#include "erp/foundation/EnumSistema.h"
#include "erp/services/agentor/Query.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/Format.h"

namespace {

constexpr int LantixVersion = 2101001;
constexpr int OldestAppVersion = 2100501;

const QString AgentOfDevice = "REPRESENTANTEPREPOSTO on PRR_EMP = RDS_EMP and PRR_REP = RDS_REP and PRR_COD = RDS_PRR";

/// `missing` is its value for a company that has no row of properties.
QString TextProperty(const QString& column, const QString& missing)
{
    return Format("iif(RPP_COD is null, '%1:s', coalesce(%0:s || '', '')) as %0:s", column, missing);
}

QString ResultSql()
{
    const QStringList columns{OrEmpty("COL_APE, COL_EMA"),
                              "0 as UNP, coalesce(RDS_UAM, 0) as UAM, coalesce(RDS_UAP, 0) as UAP",
                              "coalesce(RDS_UAC, 0) as UAC, coalesce(RDS_UAK, 0) as UAK",
                              AsVarChar(Format("'%d'", LantixVersion), 7, "VERSAO"),
                              OrEmpty("PRR_VED, PRR_CFV, PRR_CFP, PRR_CHC, RPP_BCL, RPP_BCLC, RPP_CGF, RPP_CPA"),
                              TextProperty("RPP_ACR", "N"),
                              TextProperty("RPP_ERDE", "N"),
                              TextProperty("RPP_COR", "D"),
                              TextProperty("RPP_ESR", "L"),
                              TextProperty("RPP_ERDA", "N"),
                              TextProperty("RPP_FLM", "L"),
                              "coalesce(RPP_DBP, 0) as RPP_DBP",
                              TextProperty("RPP_ODE", "N"),
                              TextProperty("RPP_EFC", "S"),
                              TextProperty("RPP_EFG", "S"),
                              TextProperty("RPP_EFS", "S"),
                              "coalesce(RPP_DDC, 0) as RPP_DDC"};
    return Format("select %s from COLABORADOR left join REPRESENTANTEPROPRIEDADE on RPP_COD = 1 "
                  "left join REPRESENTANTEDISPOSITIVO on %s and :KNOWN = 1 left join %s where COL_COD = :REP",
                  columns.join(", "), OfTheDevice, AgentOfDevice);
}

/// Not compared in SQL: a guess that does not fit the column's width or character set would raise there, and a
/// failure leaves the code of an accepted login. As in SQL, blanks at the end do not count.
bool IsPassword(const TFirebirdField& stored, const QString& guess)
{
    const QString password = stored.AsString();
    const qsizetype width = std::max(password.size(), guess.size());
    return !stored.IsNull() && password.leftJustified(width) == guess.leftJustified(width);
}

} // namespace

TFirebirdRows TLoginRepresentante::Run(TFirebirdConnection& erp)
{
    const int dispositivo = FRequest.DispositivoOrigem.toInt();
    // As texts, which is what apps in the field were tested against.
    if (FRequest.VersaoApp < QString::number(OldestAppVersion) || dispositivo == 0)
        FCodErro = TCodErro::AppTooOld;

    const TFirebirdParams device{{"REP", FRequest.Usuario}, {"COD", dispositivo}};
    TFirebirdRows rows;
    // One transaction: a device that was bound by a call that failed could never log in.
    erp.RunInTransaction([&] {
        const bool known = CheckDevice(erp, device);
        rows = erp.Open(ResultSql(), device + TFirebirdParams{{"KNOWN", int(known)}});
    });
    return rows;
}

bool TLoginRepresentante::CheckDevice(TFirebirdConnection& erp, const TFirebirdParams& device)
{
    const TFirebirdRows found =
        erp.Open(Format("select RDS_DHR, PRR_SEN from REPRESENTANTEDISPOSITIVO inner join %s where %s", AgentOfDevice,
                        OfTheDevice),
                 device);
    if (found.IsEmpty() || !IsPassword(found.Row(0)["PRR_SEN"], FRequest.Senha)) {
        if (FCodErro == TCodErro::Accepted)
            FCodErro = TCodErro::WrongLogin;
        return false;
    }
    if (!FRequest.Registrar)
        return true;
    if (ToDateTime(found.Row(0).Field(0).AsDateTime()) > 0)
        FCodErro = TCodErro::DeviceTaken;
    else if (FCodErro == TCodErro::Accepted)
        erp.ExecSQL("update REPRESENTANTEDISPOSITIVO set RDS_DHR = :NOW where " + OfTheDevice,
                    device + TFirebirdParams{{"NOW", QDateTime::currentDateTime()}});
    return true;
}

QString TLoginRepresentante::GetErro() const
{
    switch (FCodErro) {
    case TCodErro::AppTooOld: return "Favor atualizar o App para versão " + VersaoToString(OldestAppVersion) + '!';
    case TCodErro::WrongLogin: return "Contrato ou usuário ou senha inválido, favor verificar!";
    case TCodErro::DeviceTaken: return "Representante já registrado para outro dispositivo, favor verificar!";
    case TCodErro::Accepted: break;
    }
    return {};
}
