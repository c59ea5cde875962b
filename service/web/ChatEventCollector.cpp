#include "base/Digest.h"
#include "base/Files.h"
#include "base/Text.h"
#include "platform/ciphers/Ciphers.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr auto kChatEventPath = "/mstat/report";
constexpr auto kKeySetting = "chat.analytics.key";

void describeChatEventCollector(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("chat.analytics.url", origin + kChatEventPath);
  deployment.setText(kKeySetting,
                     base::toHex(base::md5(kKeySetting + deployment.text("access.key"))));
}

base::HttpResponse configuration(const Web::Context& context) {
  const std::string key = context.deployment.text(kKeySetting);
  const auto config = base::readFile(context.folder / "chat-analytics.json");
  if (!config) return {};
  return {200, {{"Content-Encoding", "rc4"}}, platform::rc4(key, *config).value_or("")};
}

void addChatEventCollector(Web& web) {
  web.add(kChatEventPath,
          [&context = web.context()](const base::HttpRequest&) { return configuration(context); });
}

}  // namespace

const WebService kChatEventCollector{describeChatEventCollector, addChatEventCollector};

}  // namespace service
