#pragma once

#include "erp/foundation/models/Codes.h"
#include "platform/firebird/Connection.h"

enum class TTipoMovto { tmInsert, tmUpdate, tmUpdateInsert, tmDelete };
using enum TTipoMovto;

/// Base of the table models, through which rows of the ERP are written. A model has one property for each column;
/// GeraLancto turns those that were set into one statement of literal SQL, in the order of their declaration.
/// The statement runs in the caller's transaction. A model lives for one row, on the thread of its connection.
/// Failures raise Exception, which wraps that of the database.
///
///     TPedido pedido(erp);
///     pedido.Codigo = 0;          // the generator's next value
///     pedido.Empresa = 1;
///     pedido.GeraLancto(tmInsert);
///     const int codigo = pedido.Codigo;
class TControleMovto {
public:
    Q_DISABLE_COPY_MOVE(TControleMovto)

    /// The condition of an update or a delete, which are refused without one. ":COLUMN" stands for that column's value.
    QString Where;

    void GeraLancto(TTipoMovto tipo);
    /// No column is set any more, and `Where` is empty.
    void Clear();

    // Whatever renders values draws the codes that are still to be drawn, once.

    QString Statement(TTipoMovto tipo);
    QString Campos() const;
    QString Valores();
    QString CamposValores();
    /// A term for `Where`: the row differs from this model in a column that is set. The ERP counts a row as changed
    /// whenever it is written, and others then send it again.
    QString Diferente();

protected:
    /// When the column is recorded, and how. An empty text is never recorded.
    enum class TRule {
        Always,
        IfPositive, ///< for a date: if there is one
        IfNotZero,
        IfNotNegative,
        UpperCased,
        Key,
        GeneratedKey, ///< below 1: the next value of the model's generator
        CountedKey    ///< below 1: the largest code plus one
    };
    using enum TRule;

    TControleMovto(TFirebirdConnection& conexao, const char* tabela, const char* generator = "");
    ~TControleMovto() = default;

private:
    friend class TColumnProperty;

    struct TSlot {
        QByteArray Column;
        TRule Rule;
        TSlotValue Value = {};

        bool IsRecorded() const { return !std::holds_alternative<std::monostate>(Value); }
        bool IsKey() const { return Rule == Key || Rule == GeneratedKey || Rule == CountedKey; }
    };

    QString GetChaves() const;
    QString FormataValor(TSlot& slot);
    QString TraduzWhere();
    QString MontaWhere(const TSlot& counted);
    int GeraGenId() const;
    int GeraMaxCodigoWhere(const QString& column, const QString& where) const;
    int ReadCode(const QString& sql, const QString& kind) const;

    TFirebirdConnection& FConexao;
    const QString FNomeTabela;
    const QString FGenerator;
    std::vector<TSlot> FSlots;
};

/// Trimmed and in upper case, the accented letters of Portuguese too.
QString CorrigeAcentoUpper(const QString& text);
