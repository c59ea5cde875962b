#include "app/shell/push/ZVOLPushManager.h"

#include "app/common/LogModules.h"
#include "app/shell/Features.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "sdk/tagged/UniAttribute.h"

namespace {

constexpr int64_t kMessagePush = 1;
constexpr double kDelaySeconds = 1;

std::optional<int64_t> messageTypeOf(const QByteArray& data) {
  qelgask::UniAttribute attributes;
  const auto number = [&](const char* name) {
    std::string text;
    attributes.get(name, text);
    return platform::integerValue(QString::fromStdString(text));
  };
  try {
    attributes.decode(data.toStdString());
    if (number("push_type") == kMessagePush) return number("message_type");
  } catch (const std::exception&) {
    platform::logDebug(kModuleNone, "didPushArrived: not readable");
  }
  return std::nullopt;
}

}  // namespace

const std::shared_ptr<ZVOLPushManager>& ZVOLPushManager::sharedInstance() {
  return base::shared<ZVOLPushManager>();
}

void ZVOLPushManager::didPushArrived(const QByteArray& data) {
  const std::optional<int64_t> type = messageTypeOf(data);
  if (!type) return;
  platform::logDebug(
      kModuleNone,
      QString("didPushArrived:root_dir_key:, dir_count = , file_count = , MessageType = %1")
          .arg(*type));
  const auto& messages = shell::features().onlineMessages;
  if (const auto found = messages.find(*type); found != messages.end()) {
    platform::Queue::main().after(kDelaySeconds, found->second);
  }
}
