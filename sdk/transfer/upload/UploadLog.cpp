#include "sdk/transfer/upload/UploadLog.h"

#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"
#include "sdk/transfer/upload/xpToolKit.h"

namespace {

/// "void Class::name(int)" becomes "name".
std::string plainName(std::string name) {
  name.resize(std::min(name.find('('), name.size()));
  return name.substr(name.find_last_of(" :") + 1);
}

}  // namespace

void uploadLog(UploadLogLevel level, std::string text, std::source_location place) {
  const auto delegate = xpRESTfulSDKPrv::shared()->delegate();
  if (!delegate) return;
  delegate->traceLogEx({static_cast<int>(level), place.file_name(),
                        plainName(place.function_name()), static_cast<int>(place.line()),
                        xpToolKit::threadID(), std::move(text)});
}
