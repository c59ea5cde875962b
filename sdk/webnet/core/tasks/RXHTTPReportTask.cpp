#include "sdk/webnet/core/tasks/RXHTTPReportTask.h"

#include "base/Process.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/tasks/RXHTTPService.h"

namespace webnet {

RXHTTPReportTask::RXHTTPReportTask() {
  observer_.observe(kRXDoReportNotification, [this](const auto&) { report(); });
  observer_.observe(kRXIncreaseSTValueNotification, [this](const platform::Notification& note) {
    const QVariant type = note.value("type");
    if (type.isValid() && type.toUInt() < counts_.size()) ++counts_[type.toUInt()];
  });
}

void RXHTTPReportTask::report() {
  const qint64 pageViews = counts_[0].exchange(0);
  if (pageViews == 0) return;
  const std::array sent{pageViews, counts_[1].exchange(0), counts_[2].exchange(0)};
  const auto format = platform::DateFormat::of("yyyy-MM-dd HH:mm:ss", "GMT+08");
  const QJsonObject form{{"APPNAME", orNull(RXInfo::APPN())},
                         {"TIME", format->text(platform::now())},
                         {"PUV2", RXInfo::PUVForV23()},
                         {"LC", orNull(setting("client-code"))},
                         {"IDFA", orNull(RXInfo::IDFA())},
                         {"IDFV", orNull(RXInfo::IDFV())},
                         {"PV", sent[0]},
                         {"TDNS", sent[1]},
                         {"SDNS", sent[2]},
                         {"APPVN", orNull(RXInfo::APPV())},
                         {"PROTOCOL_VERSION", 3}};
  const auto ended = [self = shared_from_this(), sent](const std::optional<QByteArray>& body) {
    for (size_t i = 0; !body && i < sent.size(); ++i) self->counts_[i] += sent[i];
  };
  base::shared<RXHTTPService>()->post(setting("report.origin") + "/ajax?c=pu&v=2&k=", form, ended);
}

}  // namespace webnet
