#pragma once

#include "erp/services/tallyrun/MethodTable.h"

/// Sends the persons of the head office, or the customers of a branch, in one form. Each gets the GUID under which the
/// cloud knows its inscription.
class TTorvaleApiColaborador : public TMethodTable {
public:
    explicit TTorvaleApiColaborador(const TStationRun& run) : TMethodTable(run, "colaborador") {}

    bool Post(int quantidade) const;
    /// The API's own text about one person.
    QString get(const QString& tipo, const QString& inscricao) const;
};

/// Sends what happened to the head office's customers: changes of category, of group, of activity.
class TTorvaleApiColaboradorEmpresaOcorrencia : public TMethodTable {
public:
    explicit TTorvaleApiColaboradorEmpresaOcorrencia(const TStationRun& run)
        : TMethodTable(run, "colaboradorempresaocorrencia")
    {}

    bool Post(int quantidade) const;
    /// The API's own text about one person's occurrences.
    QString get(const QString& tipo, const QString& inscricao) const;
};
