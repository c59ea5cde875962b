#include "app/services/account/reports/ZVStatisticsReportManager.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVQueueManager.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarReportItems.h"

namespace {

constexpr double kIntervalSeconds = 60;
constexpr qsizetype kLargestBatch = 100;
constexpr int64_t kSettingAction = 6000;
const QString kLastReportKey = QStringLiteral("ZV_REPORT_LAST_LOGIN_TIME_KEY");

/// A row has so many extension fields for numbers, and behind them as many for texts.
void addExts(ZelvarModel& row, int count, const QVariantList& extensions) {
  const auto numberField = [](int place) { return QStringLiteral("intext_%1").arg(place); };
  const auto textField = [&](int place) {
    return QStringLiteral("stringext_%1").arg(count + place);
  };
  for (int place = 1; place <= count; ++place) row.setValue(textField(place), QString(""));
  int numbers = 0;
  int texts = 0;
  for (const QVariant& value : extensions) {
    if (platform::isNumber(value) && numbers < count) row.setValue(numberField(++numbers), value);
    if (value.typeId() == QMetaType::QString && texts < count) {
      row.setValue(textField(++texts), value);
    }
  }
}

template <class Row>
std::shared_ptr<Row> makeRow(const QVariantList& extensions = {}) {
  constexpr bool isTransfer = std::is_same_v<Row, ZelvarReport41Item>;
  const auto& device = CloudDeviceManager::sharedManager();
  auto row = std::make_shared<Row>();
  row->setUin(platform::integerValue(ZVLoginManager::lastestUid()));
  row->setApp_id(30003);
  row->setChannel_id(1);
  row->setPlatform(2);
  row->setPlatform_version(device->deviceFullInfo);
  row->setDev_id(device->deviceID);
  row->setZelvar_version(device->zelvarVersionString);
  row->setNet_type(static_cast<int64_t>(CloudNetworkUtils::getNetType()));
  row->setWeb_referer("");
  addExts(*row, isTransfer ? 6 : 3, extensions);
  if (!isTransfer) row->setIntext_2(base::clock().wallSeconds());
  return row;
}

template <class Row>
std::shared_ptr<Row> actionRow(int64_t action, int64_t subAction, int64_t thirdAction) {
  auto row = makeRow<Row>();
  row->setActiontype_id(action);
  row->setSubactiontype_id(subAction);
  row->setThractiontype_id(thirdAction);
  return row;
}

}  // namespace

const std::shared_ptr<ZVStatisticsReportManager>& ZVStatisticsReportManager::sharedInstance() {
  return base::shared<ZVStatisticsReportManager>();
}

ZVStatisticsReportManager::ZVStatisticsReportManager()
    : reportTimer_(*ZVQueueManager::sharedManager()->queueForName(fastQueueName), kIntervalSeconds,
                   [] { sharedInstance()->timeToSendReport(); }) {}

void ZVStatisticsReportManager::willLogin() {
  checkForReportLogin();
  observer_.removeAll();
  observer_.observe(platform::kApplicationDidBecomeActive,
                    [this](const auto&) { checkForReportLogin(); });
  reportTimer_.start();
}

void ZVStatisticsReportManager::willLogout() {
  reportTimer_.stop();
  observer_.removeAll();
  const std::lock_guard lock(mutex_);
  ++session_;
  waittingQueue_.clear();
}

void ZVStatisticsReportManager::reportTouchLevel1(int64_t code) {
  platform::logDebug(kModuleStatistics, QStringLiteral("用户点击事件:%1").arg(code));
  TallyoBaseInterface::onUserAction(QString::number(code), true, 0, 0);
  reportSettingStat(code, 0, 0);
}

void ZVStatisticsReportManager::reportSettingStat(int64_t action, int64_t subAction,
                                                  int64_t thirdAction) {
  reportStatisticsItem(actionRow<ZelvarReport40Item>(action, subAction, thirdAction));
}

void ZVStatisticsReportManager::reportStatAction(int64_t action, int64_t subAction,
                                                 int64_t thirdAction) {
  reportStatisticsItem(actionRow<ZelvarReport41Item>(action, subAction, thirdAction));
}

void ZVStatisticsReportManager::reportLoginWithExtInfo(const QVariantList& extensions) {
  const auto row = makeRow<ZelvarReport39Item>(extensions);
  const QString& model = CloudDeviceManager::sharedManager()->platform;
  if (!model.isNull()) row->setStringext_4(model);
  reportStatisticsItem(row);
}

void ZVStatisticsReportManager::reportStatisticsItem(ZelvarModelPtr row) {
  const std::lock_guard lock(mutex_);
  waittingQueue_ << std::move(row);
}

void ZVStatisticsReportManager::checkForReportLogin() {
  const QDateTime now = platform::now();
  const QDateTime last = CloudUserDefaultsUtils::objectForUserKey(kLastReportKey).toDateTime();
  if (last.isValid() && last.toOffsetFromUtc(now.offsetFromUtc()).date() == now.date()) return;
  CloudUserDefaultsUtils::setUserObject(now, kLastReportKey);
  reportLoginWithExtInfo();
  reportSettings();
}

void ZVStatisticsReportManager::reportSettings() {
  const auto stored = CloudUserDefaultsUtils::integerForKey;
  const auto& settings = CloudSettingManager::sharedManager();
  const std::pair<size_t, int64_t> valueByPlace[] = {{142, stored("LastSelectedTabIndex_v3")},
                                                     {143, stored("LastDirectoryViewOrder_v3")},
                                                     {144, stored("LastDirectoryViewStyle_v3")},
                                                     {145, settings->isAutoBackup()},
                                                     {147, 1},
                                                     {150, settings->compressVideoBackup()}};
  for (const auto& [place, value] : valueByPlace) {
    if (value == 0 || value == 1) reportSettingStat(kSettingAction, zv3Statistics[place], value);
  }
}

void ZVStatisticsReportManager::timeToSendReport() {
  checkForReportLogin();
  ZelvarModelList rows;
  uint64_t session = 0;
  {
    const std::lock_guard lock(mutex_);
    rows.swap(waittingQueue_);
    session = session_;
  }
  for (qsizetype first = 0; first < rows.size(); first += kLargestBatch) {
    sendReport(rows.mid(first, kLargestBatch), session);
  }
}

void ZVStatisticsReportManager::sendReport(const ZelvarModelList& batch, uint64_t session) {
  platform::logDebug(kModuleStatistics,
                     QStringLiteral("Send %1 statistic items").arg(batch.size()));
  base::shared<ZelvarSDK>()->statisticsReport(batch, [self = shared_from_this(), batch,
                                                      session](const platform::Error& error) {
    if (error.code == 0) return;
    platform::logError(
        kModuleStatistics,
        QStringLiteral("Send statistic report error %1, readd report to queue").arg(error.code));
    const std::lock_guard lock(self->mutex_);
    if (self->session_ == session) self->waittingQueue_ << batch;
  });
}
