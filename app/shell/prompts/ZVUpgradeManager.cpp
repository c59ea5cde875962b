#include "app/shell/prompts/ZVUpgradeManager.h"

#include "app/common/device/ZVUtil.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Dates.h"
#include "platform/ui/pages/Alert.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUpdateInfo.h"

using Defaults = CloudUserDefaultsUtils;

namespace {

enum UpdateType { kNone = 0, kOptional = 1, kForced = 2 };

const QString kHasNewVersionKey = "__kHasaNewVersion__";
constexpr double kCheckDelaySeconds = 5;
constexpr int64_t kSecondsBetweenOffers = 3 * 24 * 3600;

QString offerKey(uint64_t version) {
  return QString("ver_%1").arg(static_cast<int64_t>(version));
}

bool canAlertUpgradeDialog(uint64_t version) {
  const QDateTime last = Defaults::objectForKey(offerKey(version)).toDateTime();
  // A date far ahead was left by a clock that was wrong.
  return !last.isValid() || std::abs(last.secsTo(platform::now())) >= kSecondsBetweenOffers;
}

void alertUpgradeDialog(uint64_t version) {
  Defaults::setObject(platform::now(), offerKey(version));
}

std::shared_ptr<ui::Alert> makeAlert(const ZelvarUpdateInfo& info) {
  QString news = info.versionDesc();
  if (news.isEmpty()) return ui::Alert::make(QString("升级到%1版本？").arg(info.versionName()));
  news.replace("\\n", "\n").remove("\\r");
  return ui::Alert::make("Zelvar新版发布！", "\n版本新增：\n\n" + news);
}

}  // namespace

const std::shared_ptr<ZVUpgradeManager>& ZVUpgradeManager::sharedInstance() {
  return base::shared<ZVUpgradeManager>();
}

void ZVUpgradeManager::willLogin() {
  check_.once(kCheckDelaySeconds, [this] { checkUpdate(); });
}

void ZVUpgradeManager::willLogout() {
  check_.cancel();
  retry_.end();
  question_.cancel();
}

bool ZVUpgradeManager::hasaNewVersion() {
  return Defaults::boolForKey(kHasNewVersionKey);
}

QString ZVUpgradeManager::storePage() {
  return platform::deploymentText("store.url");
}

void ZVUpgradeManager::updateApplication() {
  platform::Application::shared()->urlOpener().open(platform::Url(storePage()));
}

void ZVUpgradeManager::checkUpdate() {
  const auto answered = [this](const ZelvarUpdateInfoPtr& info, const platform::Error& error) {
    info && !error ? processUpdateInfo(*info) : retry_.later([this] { checkUpdate(); });
  };
  base::shared<ZelvarSDK>()->checkUpdate(false, false, ZVUtil::getOSVersion(),
                                         platform::onMain(answered));
}

void ZVUpgradeManager::processUpdateInfo(const ZelvarUpdateInfo& info) {
  Defaults::setInteger(info.updateType() != kNone, kHasNewVersionKey);
  const uint64_t version = info.latestVersion();
  const bool offers =
      info.updateType() == kOptional && info.showDialog() && canAlertUpgradeDialog(version);
  if (!offers && info.updateType() != kForced) return;

  const auto alert = makeAlert(info);
  alert->addButton("马上升级", ui::AlertButton::normal, updateApplication);
  if (offers) {
    // The cancel button is the one that Esc presses.
    alert->addCancel("暂不升级");
    alert->setPressed([version](int) { alertUpgradeDialog(version); });
  }
  question_.ask([alert] { alert->show(); });
}
