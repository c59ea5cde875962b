#include "sdk/cloud/model/ZelvarCloudConfig.h"

#include "platform/foundation/text/Text.h"

bool ZelvarCloudConfig::odDownload_enable() const {
  const QVariant value = keyValueInfo().value("OdDownload_enable");
  return !value.isValid() || platform::matches(value.toString(), R"(^\s*[+-]?0*[YyTt1-9])");
}
