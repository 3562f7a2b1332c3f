#include "platform/firebird/FirebirdClient.h"

#include "platform/firebird/ClientLibrary.h"

TFirebirdClient::TFirebirdClient(std::function<bool()> isEnding)
{
    PrepareClientLibrary();
    SetFirebirdPatience({.IsEnding = std::move(isEnding)});
}

TFirebirdClient::~TFirebirdClient()
{
    constexpr unsigned limitMs = 5000;
    SetFirebirdPatience({});
    ForgetInterruption();
    fb_shutdown(limitMs, fb_shutrsn_app_stopped);
}
