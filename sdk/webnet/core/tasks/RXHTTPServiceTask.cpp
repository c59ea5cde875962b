#include "sdk/webnet/core/tasks/RXHTTPServiceTask.h"

#include <QJsonDocument>

#include "base/Process.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/webnet/core/device/RXFileUtils.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/dns/RXDNSManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/tasks/RXHTTPService.h"

namespace webnet {
namespace {

constexpr double kShortestInterval = 60;
constexpr double kLongestInterval = 604'800;
constexpr double kQuickRetrySeconds = 10;

QJsonObject defaultForm() {
  return {{"IDFA", orNull(RXInfo::IDFA())},      {"IDFV", orNull(RXInfo::IDFV())},
          {"APPN", orNull(RXInfo::APPN())},      {"APPV", orNull(RXInfo::APPV())},
          {"PUV2", orNull(RXInfo::PUVForV23())}, {"HUVV", "10002"}};
}

}  // namespace

void RXHTTPServiceTask::start() {
  const QVariantMap stored = RXFileUtils::load(fileName_).toMap();
  if (!isGood(stored)) return run();
  adopt(stored);
  const QDateTime date = stored["RXDate"].toDateTime();
  const auto elapsed = static_cast<double>(date.secsTo(platform::now()));
  if (!date.isValid() || elapsed > retryTime_) return run();
  // A date in the future comes from a clock that was set back.
  startUpdateTimer(retryTime_ - std::max(elapsed, 0.0));
}

void RXHTTPServiceTask::run() {
  startUpdateTimer(retryTime_);
  QJsonObject form = defaultForm();
  addToForm(form, stored_);
  base::shared<RXHTTPService>()->post(
      setting("config.origin") + "/huvios?v=2&k=", form,
      [self = shared_from_this()](const auto& body) { self->handleResponse(body.value_or("")); });
}

void RXHTTPServiceTask::handleResponse(const QByteArray& body) {
  const QJsonDocument document = QJsonDocument::fromJson(body);
  if (!document.isObject()) return retryTimer(true);
  if (const QVariantMap response = document.object().toVariantMap(); isGood(response)) {
    adopt(response);
  }
  stored_["RXDate"] = platform::now();
  RXFileUtils::save(stored_, fileName_);
  retryTimer(false);
}

bool RXHTTPServiceTask::isGood(const QVariantMap& response) const {
  return response.contains("RET") && response["RET"].toInt() == goodResult_;
}

void RXHTTPServiceTask::adopt(const QVariantMap& response) {
  const double interval = response["RETRYTIME"].toDouble();
  if (interval >= kShortestInterval && interval <= kLongestInterval) retryTime_ = interval;
  stored_ = response;
  stored_["RETRYTIME"] = retryTime_;
  apply(response);
}

void RXHTTPServiceTask::retryTimer(bool failed) {
  hadRetry_ = failed && !hadRetry_;
  startUpdateTimer(hadRetry_ ? kQuickRetrySeconds : retryTime_);
}

void RXHTTPServiceTask::startUpdateTimer(double seconds) {
  timer_.once(seconds, [this] { run(); });
}

void RXHTTPConfigTask::addToForm(QJsonObject& form, const QVariantMap&) const {
  form["FUNCTION"] = 2;
}

void RXHTTPConfigTask::apply(const QVariantMap& response) const {
  base::shared<RXDNSManager>()->DNSEnabled = response["USEHUV"].toInt() == 1;
}

void RXHTTPWhiteListTask::addToForm(QJsonObject& form, const QVariantMap& stored) const {
  form["FUNCTION"] = 1;
  form["DOMAINLISTMD5"] = stored["DOMAINLISTMD5"].toString();
}

void RXHTTPWhiteListTask::apply(const QVariantMap& response) const {
  const QVariant list = response["DOMAINLIST"];
  const bool isList = list.typeId() != QMetaType::QString;  // a text would convert to one
  base::shared<RXWhiteListUtils>()->dnsUDPWhiteList.setWhiteList(isList ? list.toStringList()
                                                                        : QStringList());
}

}  // namespace webnet
