#include "service/webnet/ConfigServer.h"

#include <QJsonArray>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "platform/foundation/records/Json.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace service {
namespace {

constexpr size_t kKeySize = 24;
constexpr int kDnsListFunction = 1;
constexpr int kIntervalSeconds = 86'400;

}  // namespace

base::HttpResponse ConfigServer::answer(const base::HttpRequest& request) {
  const auto block =
      key_.decrypt(base::fromHex(request.query("k")).value_or(""), platform::RsaPadding::none);
  if (!block || block->size() < kKeySize) return {.status = 400};
  const std::string desKey = block->substr(block->size() - kKeySize);
  const std::string body = webnet::RXUtils::tripleDesDecrypt(request.body, desKey).value_or("");
  const QJsonObject form = platform::jsonObject(QByteArray::fromStdString(body));
  if (form.isEmpty()) return {.status = 400};

  const bool isReport = request.path() == "/ajax";
  if (isReport && !reports_.keep(base::random().uuid() + ".txt", body)) return {.status = 500};
  const QJsonObject reply =
      isReport ? QJsonObject{{"RET", 0}} : configuration(form["FUNCTION"].toInt());
  const std::string plain = platform::toJson(reply).toStdString();
  return {.body = webnet::RXUtils::tripleDesEncrypt(plain, desKey).value_or("")};
}

QJsonObject ConfigServer::configuration(int function) const {
  if (function != kDnsListFunction) {
    return {{"RET", 0}, {"RETRYTIME", kIntervalSeconds}, {"USEHUV", 1}};
  }
  const QString domain = QString::fromStdString(domain_);
  return {{"RET", 1},
          {"RETRYTIME", kIntervalSeconds},
          {"DOMAINLIST", QJsonArray{domain, "*." + domain}},
          {"DOMAINLISTMD5", QString::fromStdString(base::toHex(base::md5(domain_)))}};
}

}  // namespace service
