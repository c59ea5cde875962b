#include <QCryptographicHash>
#include <QJsonDocument>

#include "base/Files.h"
#include "platform/ciphers/Ciphers.h"
#include "sdk/chatapp/analytics/ReportBody.h"
#include "service/common/ReportFolder.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr auto kChatEventPath = "/mstat/report";
constexpr auto kKeySetting = "chat.analytics.key";
constexpr size_t kMaxChatEventBytes = 1 << 20;

std::string hexDigest(std::string_view bytes) {
  return QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex().toStdString();
}

void describeChatEventCollector(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("chat.analytics.url", origin + kChatEventPath);
  deployment.setText(kKeySetting, hexDigest(kKeySetting + deployment.text("access.key")));
}

base::HttpResponse collect(const Web::Context& context, ReportFolder& folder,
                           const base::HttpRequest& request) {
  const std::string key = context.deployment.text(kKeySetting);
  const auto json = yelk::decodeReport({request.header("Content-Encoding"), request.body}, key,
                                       kMaxChatEventBytes);
  if (!json || !QJsonDocument::fromJson(QByteArray::fromStdString(*json)).isArray()) {
    return {.status = 400};
  }
  folder.keep(hexDigest(*json) + ".txt", *json);  // what a full disk doesn't take is dropped
  const auto config = base::readFile(context.folder / "chat-analytics.json");
  if (!config) return {};
  return {200, {{"Content-Encoding", "rc4"}}, platform::rc4(key, *config).value_or("")};
}

void addChatEventCollector(Web& web) {
  const auto folder = std::make_shared<ReportFolder>(web.context().folder / "reports/chat-events");
  web.add(kChatEventPath, [&context = web.context(), folder](const base::HttpRequest& request) {
    return collect(context, *folder, request);
  });
}

}  // namespace

const WebService kChatEventCollector{describeChatEventCollector, addChatEventCollector};

}  // namespace service
