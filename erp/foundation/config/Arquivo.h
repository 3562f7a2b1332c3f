#pragma once

// Where each backup archive stands on its way to the cloud. SINCRONIZADO and DIVIDIDO say:
//   N N  registered        N S  divided, its parts are being uploaded        S any  uploaded
//   C C  corrupt           I I  abandoned when a station was saved again
// Reads raise; writes answer whether they were stored.

#include "erp/foundation/config/Estacao.h"

/// A path as these tables hold it: the folder as it is, the file name in upper case like its blob's.
/// Every operation here does this to the names that it is given.
QString NomeArmazenado(const QString& path);

/// One row of ARQUIVO.
struct TModelArquivo {
    int Codigo = 0;
    TModelEstacao Estacao = {}; ///< only its key when the station no longer exists
    QString Nome = {};          ///< the full path
    bool Sincronizado = false;
    bool Dividido = false;
    QString MD5 = {}; ///< in hex, of the content that was sent or given up; empty before that, and in old rows
};

/// One row of ARQUIVO_PARTES: a part that is still to be uploaded.
struct TModelArquivoParte {
    int Codigo = 0;
    int Arquivo = 0; ///< the archive's code
    QString Nome = {};
};

/// The table ARQUIVO. Lists come oldest first.
class TControllerArquivo {
public:
    explicit TControllerArquivo(const TConfigDatabase& database) : FDatabase(database) {}

    int totalArquivoPor(const QString& nome, int plataforma) const;
    /// Always adds a row: count first.
    [[nodiscard]] bool inserirAtualizar(const TModelArquivo& arquivo) const;

    QList<TModelArquivo> listagemPor(const QString& status, const QString& divisao) const;
    QList<TModelArquivo> listagemPor(const QString& status, const QString& divisao, const QString& contrato,
                                     int filial) const;
    QList<TModelArquivo> listagemPor(const QString& status, int plataforma) const;
    /// The rows of one file that no longer wait, on whichever platform.
    QList<TModelArquivo> listagemEncerrados(const QString& nome) const;

    [[nodiscard]] bool gravarMD5(int codigo, const QString& md5) const;
    /// Also stores its MD5, and deletes the rows of its parts.
    [[nodiscard]] bool marcarSincronizado(const TModelArquivo& arquivo) const;
    [[nodiscard]] bool marcarDividido(const TModelArquivo& arquivo) const;
    /// Takes a waiting archive back to "registered", without the rows of its parts, so that it is divided again.
    [[nodiscard]] bool desfazerDivisao(const TModelArquivo& arquivo) const;
    [[nodiscard]] bool marcarCorrompido(int codigo) const;
    /// Whether exactly one row of that name is no longer waiting: uploaded, corrupt or abandoned.
    bool verificarSincronizado(const QString& nome, int plataforma) const;

    /// A file of that name then counts as a new one.
    [[nodiscard]] bool deletarPorCodigo(int codigo) const;
    [[nodiscard]] bool excluir(const TChaveEstacao& estacao) const;
    /// Abandons every waiting archive of that station.
    [[nodiscard]] bool inativarArquivos(const TChaveEstacao& estacao) const;

private:
    QList<TModelArquivo> List(const QString& condition, const TSqlParams& params) const;

    const TConfigDatabase& FDatabase;
};

/// The table ARQUIVO_PARTES.
class TControllerArquivoParte {
public:
    explicit TControllerArquivoParte(const TConfigDatabase& database) : FDatabase(database) {}

    /// A part that has its row already gets no second one.
    [[nodiscard]] bool inserirAtualizar(const TModelArquivoParte& parte) const
    {
        return inserirAtualizar(parte.Arquivo, {parte.Nome});
    }
    /// All of them or none.
    [[nodiscard]] bool inserirAtualizar(int arquivoFK, const QStringList& nomes) const;
    /// The first 999.
    QList<TModelArquivoParte> listagemPorArquivoFK(int arquivoFK) const;

    [[nodiscard]] bool deletarPorArquivoFK(int arquivoFK) const;
    [[nodiscard]] bool deletarPorCodigo(const TModelArquivoParte& parte) const;
    [[nodiscard]] bool deletarPorDescricao(const QString& nome) const;

private:
    const TConfigDatabase& FDatabase;
};
