#pragma once

#include <QString>

/// "NuvendeToken.ini", in which somebody else puts Nuvende's access token. It is read anew at each call, so a new
/// token needs no restart. Any thread may call.
struct TArqIni {
    static QString GetFileName();
    /// Empty when the file or the key is missing. A file that cannot be read raises EStreamError.
    static QString GetToken();
    static void SetToken(const QString& token);
};
