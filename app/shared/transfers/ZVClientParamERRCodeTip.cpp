#include "app/shared/transfers/ZVClientParamERRCodeTip.h"

#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/tasks/records/ZVTaskInfo.h"
#include "base/Process.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/text/Text.h"

const std::shared_ptr<ZVClientParamERRCodeTip>& ZVClientParamERRCodeTip::sharedInstance() {
  return base::shared<ZVClientParamERRCodeTip>();
}

std::vector<ZVClientERRinfo> ZVClientParamERRCodeTip::parse(const QString& parameter) {
  // Any brace ends a record, but for those of a placeholder such as "${clientuin}".
  static const QRegularExpression record(R"((?:\$\{[^{}|]*\}|[^{}])++)");
  std::vector<ZVClientERRinfo> infos;
  for (const QRegularExpressionMatch& match : record.globalMatch(parameter)) {
    const QStringList fields = match.captured().split('|');
    if (fields.size() != 5) continue;
    ZVClientERRinfo info{{}, fields[1], fields[2], fields[3], fields[4]};
    for (const QString& item : fields[0].split(',', Qt::SkipEmptyParts)) {
      const QStringList ends = item.split('-');
      info.codeRanges.emplace_back(platform::integerValue(ends[0]),
                                   platform::integerValue(ends.value(1, ends[0])));
    }
    infos.push_back(std::move(info));
  }
  return infos;
}

void ZVClientParamERRCodeTip::willLogin() {
  loadErrorInfo();
  observer_.removeAll();
  observer_.observe(
      kCloudTaskStatusChangedNotification,
      [this](const platform::Notification& notification) { checkTask(notification); });
}

void ZVClientParamERRCodeTip::willLogout() {
  currentERRinfo.reset();
  infos_.clear();
  observer_.removeAll();
}

void ZVClientParamERRCodeTip::loadErrorInfo() {
  infos_ = parse(platform::UserDefaults::standard()->text(kClientParamERRCodeTip));
}

bool ZVClientParamERRCodeTip::checkClientERRInfowithERRCode(int64_t code) {
  const auto holdsCode = [code](const auto& range) {
    return range.first <= code && code <= range.second;
  };
  const auto found = std::ranges::find_if(infos_, [&](const ZVClientERRinfo& info) {
    return std::ranges::any_of(info.codeRanges, holdsCode);
  });
  if (found == infos_.end()) return false;
  currentERRinfo = *found;
  return true;
}

bool ZVClientParamERRCodeTip::checkTask(const platform::Notification& notification) {
  const auto task = notification.object.as<ZVTaskInfo>();
  return task && task->status() == ZVTaskStatus::failed &&
         checkClientERRInfowithERRCode(task->errorCode());
}
