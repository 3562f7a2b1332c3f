#pragma once

#include "erp/foundation/DiagnosticFiles.h"
#include "erp/services/agentor/UploadMessage.h"

/// What the app is told of an order that is in the ERP.
struct TPedidoImportado {
    int PED_SEQ = 0;
    QDateTime DataHoraImportacao = {};
};

/// One order of a representative on its way into the ERP, with its customer and its items. It lives for one call.
/// Failures are raised, and nothing of the order remains.
class TPedidoUpload {
public:
    /// Reads the message and writes nothing.
    TPedidoUpload(TFirebirdConnection& erp, const QByteArray& json);

    /// Writes all in one transaction; an order that was imported before is only looked up. No two uploads may do this
    /// at the same time. "json.txt" gets the message as it was read.
    TPedidoImportado Importar(const TDiagnosticFiles& files);

private:
    std::optional<TPedidoImportado> FindImported() const;
    TPedidoImportado WriteOrder();
    int WritePerson();
    void TakeRepresentativeTerms();
    void LinkCustomer(int codigo);
    void WriteHead(int cliente, const QDateTime& now);
    void WriteDelivery() const;
    void WriteItem(const QList<TUploadItem>& lines) const;

    TFirebirdConnection& FErp;
    /// Whether the order counts against the stock of the online shops.
    const bool FEstoqueEcommerce;
    TUploadMessage FMessage;
};
