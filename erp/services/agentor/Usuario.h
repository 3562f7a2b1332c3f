#pragma once

#include "platform/firebird/Connection.h"

/// The condition on REPRESENTANTEDISPOSITIVO for device :COD of representative :REP.
inline const QString OfTheDevice = "RDS_EMP = 1 and RDS_PRR = 1 and RDS_REP = :REP and RDS_COD = :COD";

/// The app decides by these numbers.
enum class TCodErro { Accepted, AppTooOld, WrongLogin, DeviceTaken };

/// One login of a representative on a device. It lives for one call; a failure of the database is raised.
class TLoginRepresentante {
public:
    struct TRequest {
        int Usuario = 0;
        QString Senha;
        QString VersaoApp;
        /// Asks to bind the device, which can be done once.
        bool Registrar = false;
        QString DispositivoOrigem;
    };

    explicit TLoginRepresentante(TRequest request) : FRequest(std::move(request)) {}

    /// The representative's row, with the device's counters and the settings that the app needs offline.
    /// A refused login gets one too.
    TFirebirdRows Run(TFirebirdConnection& erp);

    TCodErro GetCodErro() const { return FCodErro; }
    QString GetErro() const;

private:
    /// Whether representative, device and password belong together.
    bool CheckDevice(TFirebirdConnection& erp, const TFirebirdParams& device);

    TRequest FRequest;
    TCodErro FCodErro = TCodErro::Accepted;
};
