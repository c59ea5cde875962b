#include "base/Inflate.h"
#include "sdk/analytics/Packages.h"
#include "sdk/tagged/Packing.h"
#include "service/common/ReportFolder.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr const char* kEventPath = "/analytics/upload";
constexpr size_t kMaxBatchBytes = 1 << 20;

/// One line for each event.
std::string readable(const tallyo::Batch& batch) {
  std::string text = "app " + batch.appKey + ' ' + batch.appVersion + ", channel " +
                     batch.channelId + ", device " + batch.deviceId + '\n';
  for (const tallyo::Event& event : batch.events) {
    text += std::to_string(event.timeMs) + ' ' + event.name + " user=" + event.userId +
            (event.isSucceed ? " succeeded" : " failed") +
            " elapse=" + std::to_string(event.elapse) + " size=" + std::to_string(event.size);
    for (const auto& [key, value] : event.params) text += ' ' + key + '=' + value;
    text += '\n';
  }
  return text;
}

void describeEventCollector(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("analytics.url", origin + kEventPath);
}

void addEventCollector(Web& web) {
  const auto folder = std::make_shared<ReportFolder>(web.context().folder / "reports/events");
  web.add(kEventPath, [folder](const base::HttpRequest& request) -> base::HttpResponse {
    const auto bytes = base::inflate(request.body, kMaxBatchBytes);
    const auto batch = bytes ? qelkel::unpack<tallyo::Batch>(*bytes) : std::nullopt;
    if (!batch) return {.status = 400};
    // A batch whose answer was lost comes again with the same first event, and replaces itself.
    // What a full disk doesn't take is dropped: it would come again every minute.
    if (!batch->events.empty()) folder->keep(batch->events.front().id + ".txt", readable(*batch));
    return {};
  });
}

}  // namespace

const WebService kEventCollector{describeEventCollector, addEventCollector};

}  // namespace service
