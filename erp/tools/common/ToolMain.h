#pragma once

#include "erp/foundation/Settings.h"

#include <functional>
#include <memory>

class TForm;

/// Both come from the tool's CMakeLists.txt, like the version of its package.
struct TToolVersion {
    QString Versao;
    QString Revisao;
};

/// The whole `main` of a tool: it runs until its main window is closed or SIGTERM comes.
int RunTool(int argc, char** argv, const QString& picture,
            const std::function<std::unique_ptr<TForm>(const TSettings&)>& createMainForm);
