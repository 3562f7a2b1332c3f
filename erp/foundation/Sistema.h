#pragma once

#include "erp/foundation/Settings.h"

#include <atomic>

class TDataSet;

namespace Setting {
/// The folder of the marker files; "public" in the home folder when not set.
inline const TSettingKey PublicFolder{"Paths", "Public"};
} // namespace Setting

/// Answers questions about a program's surroundings: where it is installed, what it is called, which marker
/// files are there, and which processes run. There is one for the process, and any thread may call.
/// Folders end with "/". Environment, settings and markers are read at each call.
class TSistema {
public:
    static TSistema& GetInstance();

    TSettings LoadSettings() const { return TSettings::Load(GetPathSistema()); }

    /// Chooses the alternative Firebird password.
    std::atomic<bool> AutenticaSYSDBA = false;
    QString GetSenhaSYSDBA() const;

    bool GetSetorDesenvolvimento() const { return HasMarker("desenv.tvl"); }
    bool GetStoreLocalHost() const { return HasMarker("storelocalhost.dsm"); }
    bool GetLedgerwebLocalHost() const { return HasMarker("ledgerweblocalhost.dsm"); }
    bool GetVerificaSetorTeste(const QString& usuario) const { return usuario == "1" && HasMarker("acessoteste.dsm"); }
    bool GetUtilizaMaloteJson() const { return HasMarker("UtilizaMaloteJson.dsm"); }
    bool GetAcessoWebService() const { return HasMarker("acessowebservice.dsm"); }
    bool GetMultiTela() const { return HasMarker("multitela.dsm"); }
    bool GetRestauraGrid() const { return HasMarker("restauragrid.dsm"); }

    QString GetPathNomeSistema() const;
    QString GetNomeSistema() const;
    QString GetNomeSistemaMinusculo() const;
    QString GetNomeSistemaMaiusculo() const;
    /// The application's version as four numbers, "21.9.1.0".
    QString GetVersaoArq() const;

    /// Where the program's files live: TORVALE_HOME, else the executable's folder.
    QString GetPathSistema() const;
    /// The folder above, when the program sits in one named after itself.
    QString GetPathGeral() const;
    QString GetPathOverseer() const { return GetPathGeral() + "TorvaleOverseer/"; }
    QString GetPathChromium() const { return GetPathGeral() + "Chromium/"; }
    QString GetPathMagentoImagem() const { return GetPathSistema() + "MagentoImagem/"; }
    QString GetPathStoreImagem() const { return GetPathSistema() + "StoreImagem/"; }
    QString GetPathEcommerceImagem() const { return GetPathSistema() + "EcommerceImagem/"; }
    QString GetPathXmlNfeLoja() const { return GetPathSistema() + "XmlNfeLoja/"; }
    QString GetPathMapaImagem() const { return GetPathSistema() + "Mapa/"; }
    QString GetPathUser() const;
    QString GetAwsAplication() const { return GetPathUser(); }
    QString GetFormatPath(const QString& path) const;

    /// The id of a process of that program ("vaultkeep.exe", in any case), 0 when none runs.
    qint64 FindProcess(const QString& processName) const;
    /// Ends every process of a program, named with or without its folder; false when none ran.
    bool KillProcess(const QString& file) const;

    /// -1 for a missing file.
    qint64 GetFileSize(const QString& fileName) const;
    /// Whether a Firebird connection text names a database file that exists on this machine.
    bool IsServidorBanco(const QString& conexao) const;

    /// Puts a launcher on the user's desktop.
    void CriarAtalho(const QString& nomeArquivo, const QStringList& parametros, const QString& diretorioInicial,
                     const QString& nomeDoAtalho) const;
    void ApagarAtalho(const QString& nomeDoAtalho) const;

    enum class TCopyLine { IntoCurrentRow, IntoNewRow };
    /// Gives each field of `destino` the value of the field of that name in the current row of `origem`.
    /// A row that the caller was editing already is left for the caller to post.
    void CopyLineCDS(const TDataSet& origem, TDataSet& destino, TCopyLine target) const;

    /// In developer mode, hands what a form's caption should end with to `appendToCaption`.
    void SetCaptionDesenvolvimento(const QString& className,
                                   const std::function<void(const QString&)>& appendToCaption) const;

    /// Replaces the installed backup tool by a new copy in this program's folder, if there is one.
    void AtualizaTorvaleBackup() const;

private:
    TSistema() = default;
    bool HasMarker(const QString& fileName) const;
};
