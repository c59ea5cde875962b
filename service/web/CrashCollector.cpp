#include "base/Clock.h"
#include "base/Format.h"
#include "sdk/crash/wire/Envelope.h"
#include "sdk/tagged/Packing.h"
#include "service/common/ReportFolder.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr const char* kCrashPath = "/analytics/tolmsync";

std::string section(const std::string& title, const tolm::TextMap& values) {
  std::string text = values.empty() ? "" : "\n== " + title + '\n';
  for (const auto& [key, value] : values) text += key + ": " + value + '\n';
  return text;
}

std::string readable(const tolm::RequestPkg& sender, const tolm::ExceptionUpload& report) {
  std::string text = report.exceptionType + ": " + report.causedBy + '\n' + report.callStack;
  text += section("Report", {{"address", report.excepitonAddress},
                             {"app", sender.bundleId + ' ' + sender.productVersion},
                             {"device", report.deviceId},
                             {"kind", report.crashType},
                             {"repeats", std::to_string(report.dcount)},
                             {"time", std::to_string(report.cashTime)},
                             {"user", report.userId}});
  text += section("Values", report.valueMap) + section("From the app", report.userMap);
  text += "\n== Events\n";
  for (const std::string& event : report.sessionInfo.events) text += event + '\n';
  for (const tolm::Attachment& file : report.attachmentList) {
    text += "\n== " + file.fileName + '\n' + file.data;
  }
  return text;
}

class CrashCollector {
 public:
  explicit CrashCollector(const Web::Context& context)
      : context_(context),
        crashes_(context.folder / "reports/crashes"),
        usage_(context.folder / "reports/usage") {}

  base::HttpResponse answer(const base::HttpRequest& posted) {
    const base::Deployment& keys = context_.deployment;
    const auto request = tolm::decodeRequest(posted.body, keys.text("crash.request_key"));
    if (!request) return {.status = 400};
    tolm::ResponsePkg response{.result = keep(*request) ? int8_t{0} : int8_t{1},
                               .cmd = request->cmd,
                               .gateWayIp = "127.0.0.1",
                               .serverTime = base::clock().wallMs()};
    if (request->cmd == tolm::kStrategyQuery || request->cmd == tolm::kStrategyQueryWithUserInfo) {
      response.cmd = tolm::kStrategyQuery;
      response.sBuffer = qelkel::pack(strategy());
    }
    return {.body = tolm::encodeResponse(response, keys.text("crash.response_key")).value()};
  }

 private:
  bool keep(const tolm::RequestPkg& request) {
    if (request.cmd == tolm::kStrategyQuery) return true;
    if (request.cmd == tolm::kExceptions) {
      const auto package = qelkel::unpack<tolm::ExceptionUploadPackage>(request.sBuffer);
      return package &&
             std::ranges::all_of(package->list, [&](const tolm::ExceptionUpload& report) {
               return crashes_.keep(report.expUid + ".txt", readable(request, report));
             });
    }
    const auto package = qelkel::unpack<tolm::UserInfoPackage>(request.sBuffer);
    return package && std::ranges::all_of(package->summaryInfos, [&](const tolm::SummaryInfo& use) {
             const std::string id = package->deviceId + '-' + std::to_string(use.startTime) + '-' +
                                    std::to_string(use.startType) + ".txt";
             return usage_.keep(
                 id, base::format("type %d, user %s\n", use.startType, use.userid.c_str()) +
                         section("Values", package->valueMap));
           });
  }

  tolm::Strategy strategy() const {
    const auto own =
        base::Deployment::load(context_.folder / "crash-strategy").value_or(base::Deployment());
    tolm::Strategy strategy{.enable = own.text("enable") != "0",
                            .userInfoEnable = true,
                            .queryEnable = true,
                            .url = own.text("url"),
                            .valueMap = {{"B1", "1"},
                                         {"B2", "1"},
                                         {"B3", "3000"},
                                         {"B7", "3"},
                                         {"B8", "500"},
                                         {"B9", "20"},
                                         {"B10", "500"},
                                         {"isMerge", "false"},
                                         {"queryInterval", "86400"}}};
    for (auto& [name, value] : strategy.valueMap) {
      if (own.has(name)) value = own.text(name);
    }
    return strategy;
  }

  const Web::Context& context_;
  ReportFolder crashes_;
  ReportFolder usage_;
};

void describeCrashCollector(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("crash.url", origin + kCrashPath);
  // Fixed by the protocol. They hide nothing; the transport does.
  deployment.setText("crash.request_key", "-+P;}P=[");
  deployment.setText("crash.response_key", "T[=R=R=]");
}

void addCrashCollector(Web& web) {
  web.add(kCrashPath, [collector = std::make_shared<CrashCollector>(web.context())](
                          const auto& request) { return collector->answer(request); });
}

}  // namespace

const WebService kCrashCollector{describeCrashCollector, addCrashCollector};

}  // namespace service
