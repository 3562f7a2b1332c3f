#include "erp/vendora/adapters/References.h"

#include "erp/foundation/models/Properties.h"
#include "erp/vendora/adapters/Silence.h"
#include "erp/vendora/orders/Mappings.h"
#include "platform/rtl/Format.h"

#include <map>

namespace {

/// One run of the import.
class TReferenceImport {
public:
    explicit TReferenceImport(TShopSession& session) : FSession(session) {}

    QString Run(const TReadLinkPage& readPage)
    {
        try {
            Walk(readPage);
        } catch (const std::exception& failure) {
            FResult = "Erro: " + ExceptionMessage(failure);
        }
        for (const auto& [key, link] : FLinks) {
            if (FSession.Stopping())
                return "Erro: " + ServiceIsEnding;
            Write(link);
        }
        return FResult;
    }

private:
    void Walk(const TReadLinkPage& readPage)
    {
        TSilenceRule silence(FSession);
        for (int number = 1; !FSession.Stopping(); ++number) {
            try {
                const TLinkPage page = silence.Ask([&] { return readPage(number); });
                Take(page);
                if (page.IsLast)
                    return;
            } catch (const EUnanswered& failure) {
                // A shop that does not even answer the first page is silent.
                if (number == 1)
                    throw;
                Fail(Format("Página %d dos produtos não lida -> %s", number, failure.Message()));
            }
        }
    }

    void Take(const TLinkPage& page)
    {
        for (const TLink& link : page.Links)
            FLinks[{link.Produto, link.Tamanho}] = link;
        for (const QString& reason : page.Skipped)
            FSession.Log(reason);
        for (const QString& reason : page.Unreadable)
            Fail(reason);
    }

    void Write(const TLink& link)
    {
        try {
            if (WriteLink(FSession, link))
                FSession.LogEcommerce.Log("executado comitado 1 ");
        } catch (const EDatabaseError& failure) {
            Fail(Format("Variação %d não gravada -> %s", link.Integracao, failure.Message()));
        }
    }

    void Fail(const QString& reason)
    {
        FSession.Log(reason);
        FResult = "Erro: " + reason;
    }

    TShopSession& FSession;
    /// Of two variations for one position the last counts; written in turn, they would make it due in every pass.
    std::map<std::pair<int, int>, TLink> FLinks;
    QString FResult = ReferenciasImportadas;
};

} // namespace

QString ImportReferences(TShopSession& session, const TReadLinkPage& readPage)
{
    return TReferenceImport(session).Run(readPage);
}

qint64 ReferencesAbove(const TIntegration& integration, TReferences wanted)
{
    return wanted == TReferences::OnlyNew ? TDAOEcommerceEstoque::UltimaInclusaoReferencia(integration) : 0;
}

bool WriteLink(const TIntegration& integration, const TLink& link)
{
    const TFirebirdParams params{{"PRO", link.Produto}, {"TAM", link.Tamanho}, {"IDI", link.Integracao}};
    if (integration.FindInteger("select 1 from ECOMMERCEESTOQUE "
                                "where ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM and ECE_IDI = :IDI" +
                                    integration.AndCompany("ECE_EMP"),
                                params))
        return false;
    const bool hasCompany = integration.Settings.isMatriz();
    integration.ExecSQL(Format("update or insert into ECOMMERCEESTOQUE (%sECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI) "
                               "values (%s:ECO, :PRO, :TAM, :IDI)",
                               hasCompany ? "ECE_EMP, " : "", hasCompany ? ":EMP, " : ""),
                        params);
    return true;
}

void WriteLinksAtOnce(const TIntegration& integration, const QList<TLink>& links)
{
    integration.Erp.RunInTransaction([&] {
        for (const TLink& link : links)
            WriteLink(integration, link);
    });
}

std::optional<int> ReadSizePosition(const QString& text)
{
    const std::optional<int> position = ReadProductCode(text);
    return position >= 0 && position <= SizeCount ? position : std::nullopt;
}

std::optional<int> ReadProductCode(const QString& text)
{
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

TShopStep ReferenceStep(QString (*run)(TShopSession&), const QString& adapter, const QString& logStart)
{
    const QString error = "Erro ao " + adapter + ".ImportaReferencias -> ";
    return {.Run = run, .Success = ReferenciasImportadas, .LogStart = logStart, .LogError = error, .MailError = error};
}
