#pragma once

#include <QString>

/// The domain of the errors of the service, the cloud SDK and the app itself.
inline const QString ZelvarErrorDomain = QStringLiteral("ZelvarErrorDomain");
