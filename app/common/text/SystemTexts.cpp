#include "app/common/text/SystemTexts.h"

#include "app/common/text/UWCategory.h"
#include "platform/net/NetworkFacts.h"

QString getNetworkType() {
  using Facts = platform::NetworkFacts;
  const Facts::Status status = Facts::current().status;
  return status == Facts::wifi ? "wifi" : status == Facts::cellular ? "3G/4G" : "unknow";
}

QString hashString(const platform::Url& url) {
  return hashString(url.text());
}
