#pragma once

#include "erp/foundation/LogTorvale.h"
#include "erp/foundation/webservice/Records.h"
#include "erp/services/corvane/Consultas.h"

/// The bundle of one store, without its token. Money is divided by `cotacao` and rounded to cents, halves to
/// even; quantities stay as they are. What goes into the bundle is listed in the log.
MaloteBusiness MontarMalote(const TLoja& loja, const TMovimentos& movimentos, Currency cotacao, TLogTorvale& log);

/// "1,234.50", as the log shows amounts.
QString FormatarValor(double valor);
