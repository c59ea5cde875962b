#include "sdk/webnet/core/tasks/RXHTTPService.h"

#include <QJsonDocument>

#include "base/RandomSource.h"
#include "platform/net/UrlProtocol.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

constexpr base::Millis kRequestTimeout{20'000};

/// So many random numbers of eight digits each.
std::string randomDigits(int numbers) {
  std::string digits;
  while (numbers-- > 0) digits += std::to_string(base::random().below(89'999'999) + 10'000'000);
  return digits;
}

/// Raw RSA takes a full block; the zeros keep it below the modulus.
QString wrapped(const std::string& key) {
  return QString::fromStdString(RXUtils::wrapKey("00000000" + randomDigits(12) + key,
                                                 setting("config.key").toStdString(),
                                                 platform::RsaPadding::none));
}

}  // namespace

RXHTTPService::RXHTTPService() : desKey_(randomDigits(3)), rsaKey_(wrapped(desKey_)) {}

void RXHTTPService::post(const QString& serviceUrl, const QJsonObject& form,
                         Completion completion) const {
  const auto body = RXUtils::tripleDesEncrypt(QJsonDocument(form).toJson().toStdString(), desKey_);
  const platform::HttpRequest request{
      .method = "POST",
      .url = serviceUrl + rsaKey_,
      .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
      .body = QByteArray::fromStdString(body.value_or("")),
      .silence = kRequestTimeout,
      .properties = {{platform::kManagesCookies, true}}};
  const auto ended = [key = desKey_, completion = std::move(completion)](
                         const platform::HttpResponse& response, const platform::Error& error) {
    if (error || response.status / 100 != 2) return completion(std::nullopt);
    const auto plain = RXUtils::tripleDesDecrypt(response.body.toStdString(), key);
    completion(QByteArray::fromStdString(plain.value_or("")));
  };
  platform::HttpClient().fetch(request, ended, platform::Queue::main(),
                               RXUtils::kMostInflatedBytes);
}

}  // namespace webnet
