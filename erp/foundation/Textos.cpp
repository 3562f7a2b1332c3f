#include "erp/foundation/Textos.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Text.h"
#include "platform/system/Machine.h"

#include <QFile>

#include <dlfcn.h>
#include <memory>

QString RemoveAcentos(const QString& text)
{
    static const QString Accented = "àâêôûãõáéíóúèìòùçüÀÂÊÔÛÃÕÁÉÍÓÚÈÌÒÙÇÜ€";
    static const QString Plain = "aaeouaoaeioueioucuAAEOUAOAEIOUEIOUCUC";
    static const QString Dropped = "&<>\"";
    static const QString Signs = " ,.;/][-=:?{}!@$%*()_+";

    QString clean;
    for (const QChar character : text) {
        if (IsAsciiLetter(character.unicode()) || IsAsciiDigit(character.unicode()) || Signs.contains(character))
            clean += character;
        else if (const qsizetype accent = Accented.indexOf(character); accent >= 0)
            clean += Plain[accent];
        else if (!Dropped.contains(character))
            clean += ' ';
    }
    return Trim(clean);
}

QString SomenteNumeros(const QString& text)
{
    return QString(text).removeIf([](QChar character) { return !IsAsciiDigit(character.unicode()); });
}

QString URLEncode(const QString& text)
{
    return text.toUtf8().toPercentEncoding("!$&'()+,/:;?@\x7F");
}

QString FormataMoeda(Currency amount)
{
    QString text = amount.ToString(2).replace('.', ',');
    const qsizetype firstDigit = text.startsWith('-') ? 1 : 0;
    for (qsizetype group = text.indexOf(',') - 3; group > firstDigit; group -= 3)
        text.insert(group, '.');
    return text;
}

QString InscricaoEstadualLibrary()
{
    return ExtractFilePath(ExecutablePath()) + "DllInscE32.Dll";
}

void ValidaInscricaoEstadual(const QString& inscricao, const QString& estado, const QString& contribuinte,
                             QString& result, const std::function<void(const QString&)>& show, const QString& library)
{
    if (inscricao == "ISENTO")
        return;
    const std::unique_ptr<void, int (*)(void*)> loaded(dlopen(QFile::encodeName(library).constData(), RTLD_NOW),
                                                       dlclose);
    using TCheck = int (*)(const char* digits, const char* state);
    const auto check = loaded ? reinterpret_cast<TCheck>(dlsym(loaded.get(), "ConsisteInscricaoEstadual")) : nullptr;
    if (!check)
        return;

    const QString digits = SomenteNumeros(inscricao);
    const bool refused = (contribuinte == "S" && digits.count('0') == digits.size()) ||
                         check(digits.toLatin1().constData(), estado.toLatin1().constData()) == 1;
    result = refused ? "Inscrição Inválida para " + estado : QString();
    if (refused && show) {
        const QString advice =
            " Informe a inscrição estadual ou a expressão ISENTO para contribuintes sem inscrição estadual.";
        show("Inscrição inválida para " + estado + '!' + (estado == "GO" ? advice : QString()));
    }
}
