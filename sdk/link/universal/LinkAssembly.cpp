#include "sdk/link/universal/LinkAssembly.h"

#include <algorithm>

#include "base/Log.h"
#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/log/QelKeyLogCollector.h"
#include "sdk/link/log/QelLogReportManager.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/log/QelStatisticsReportManager.h"
#include "sdk/link/login/QelAnonymLoginManager.h"
#include "sdk/link/login/QelOAuthLoginManager.h"
#include "sdk/link/login/QelTicketLoginManager.h"
#include "sdk/link/login/QelWidLoginManager.h"
#include "sdk/link/login/SignOuts.h"
#include "sdk/link/request/QelPingSender.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelBaseLineTester.h"
#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/session/QelHeartbeatManager.h"
#include "sdk/link/session/QelHorseRaceManager.h"
#include "sdk/link/session/QelHttpModeMonitor.h"
#include "sdk/link/session/QelIpSpeedTestManager.h"
#include "sdk/link/session/QelMMSManager.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/link/session/QelSessionMonitor.h"
#include "sdk/link/session/QelWifiAuthManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

/// Under which the statistics know what happens in web pages.
constexpr int32_t kAppIdOfWebPages = 1000294;

std::shared_ptr<QelLoginManager> newLoginManager(QelContext* context, QelLoginType type) {
  switch (type) {
    case QelLoginType::Authex:
      return std::make_shared<QelAuthexManager>(context);
    case QelLoginType::Gabblo:
    case QelLoginType::KX:
      return std::make_shared<QelOAuthLoginManager>(context);
    case QelLoginType::Anonymous:
      return std::make_shared<QelAnonymLoginManager>(context);
    case QelLoginType::WID:
      return std::make_shared<QelWidLoginManager>(context);
    case QelLoginType::Ctlogin:
      return std::make_shared<QelCtLoginManager>(context);
    case QelLoginType::Nonlogin:
      break;
    default:
      qelError()("不支持的登录类型:%s", ToString(type));
  }
  return std::make_shared<QelLoginManager>(context);
}

void limitLogs(const CommonParameter& settings) {
  QelLogger& logger = *QelLogger::getInstance();
  logger.setMaxDayNum(static_cast<uint32_t>(std::max(settings.logCacheTime, 0)));
  logger.setMaxDayFileSize(static_cast<uint32_t>(std::max(settings.maxLogFileSize, 0)) << 20);
}

void makeConfiguration(QelContext& context, const AppInfo& appInfo,
                       const base::Deployment& deployment) {
  const std::string path = context.dataSource->getDocumentPath() + "/config.xml";
  context.configManager = std::make_shared<ConfigManager>(path, deployment);
  context.configManager->loadConfigFromFile();
  // What the file says of the application is that of the last start.
  context.configManager->appInfo = appInfo;
  context.configHandler = std::make_shared<ConfigHandler>(
      context.configManager, [&context] { return context.dataSource->getWifiBssid(); });
  const auto limit = [&context] { limitLogs(context.configManager->commParameter); };
  context.configHandler->setAppliedHook(limit);
  limit();
}

}  // namespace

std::shared_ptr<QelLoginManager> makeLoginManager(QelContext& context, QelLoginType type) {
  std::shared_ptr<QelLoginManager> manager = newLoginManager(&context, type);
  manager->loginType = type;
  manager->init();
  return manager;
}

void initWithDataSource(QelContext& context, std::shared_ptr<QelDataSource> dataSource,
                        const AppInfo& appInfo, const base::Deployment& deployment) {
  QelContext* const all = &context;
  context.dataSource = std::move(dataSource);
  context.task = std::make_shared<CXPTaskIO>("main");
  context.task->Start();
  context.taskManager = std::make_shared<QelTaskManager>();
  context.notificationCenter = std::make_shared<NotificationCenter>();

  makeConfiguration(context, appInfo, deployment);

  // All are made before the first is started: each may look for the others from then on.
  const auto requests = std::make_shared<QelRequestManager>(all);
  const auto sessions = std::make_shared<QelSessionManager>(all);
  const auto logUploads = std::make_shared<QelLogReportManager>(all);
  const auto reports = std::make_shared<QelStatisticsReportManager>(all, "report.data", 0);
  const auto h5Reports =
      std::make_shared<QelStatisticsReportManager>(all, "report4h5.data", kAppIdOfWebPages);
  context.logReportManager = logUploads;
  context.statisticsReportManager = reports;
  context.h5StatisticsReportManager = h5Reports;
  context.keyLogCollector = std::make_shared<QelKeyLogCollector>(all);
  context.requestManager = requests;
  context.sessionManager = sessions;
  context.mmsManager = std::make_shared<QelMMSManager>(all);
  context.ipStrategyManager = std::make_shared<IPStrategyManager>(all);
  context.bgIpStrategyManager =
      std::make_shared<IPStrategyManager>(all, IPStrategyManager::Mode::Background);
  context.heartbeatManager = std::make_shared<QelHeartbeatManager>(all);
  context.pushManager = std::make_shared<QelPushManager>(all);
  context.horseRaceManager = std::make_shared<QelHorseRaceManager>(all);
  context.sessionMonitor = std::make_shared<QelSessionMonitor>(all, *sessions);
  context.requestMonitor = std::make_shared<QelRequestMonitor>(all);
  context.httpModeMonitor = std::make_shared<QelHttpModeMonitor>(all, *sessions);
  context.dnsManager = std::make_shared<QelDNSManager>(all);
  context.wifiAuthManager = std::make_shared<QelWifiAuthManager>(all);
  context.baseLineTester = std::make_shared<QelBaseLineTester>(all);
  context.ipSpeedTestManager = std::make_shared<QelIpSpeedTestManager>(all);

  constexpr int32_t kOnlyTheInstallation = 3;
  context.setLogin(makeLoginManager(context, appInfo.appType == kOnlyTheInstallation
                                                 ? QelLoginType::WID
                                                 : QelLoginType::Nonlogin));
  const auto pings = std::make_shared<QelPingSender>(all);
  CXPTaskBase::RunAndWait(context.task, context.task, [&] {
    context.configHandler->init();
    logUploads->init();
    reports->init();
    h5Reports->init();
    requests->init();
    sessions->init();
    context.horseRaceManager->init();
    context.wifiAuthManager->init();
    context.ipStrategyManager->reload();
    context.bgIpStrategyManager->reload();
    pings->init();
    requests->setRequestProcessor(pings);
    qel::tellOfEarlierSignOuts(context);
  });
}
