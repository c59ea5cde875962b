#include "sdk/cloud/facade/ZelvarSDKContext.h"

#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/net/xpNetService.h"

QString ZelvarSDKContext::getCachePath() const {
  return platform::cachesFolder();
}

QString ZelvarSDKContext::getDocumentPath() const {
  return platform::documentsFolder();
}

void ZelvarSDKContext::traceLog(const QString& line, ZelvarLogLevel level) {
  using base::LogLevel;
  const bool grave = level >= ZelvarLogLevel::warning;
  platform::log(grave ? LogLevel::warning : LogLevel::debug, "ZelvarSDK", line);
}

void ZelvarSDKContext::sendRequest(const QByteArray&, const QString&, Response response) {
  response({}, {.domain = ZelvarErrorDomain, .code = cloud::notSignedIn});
}
