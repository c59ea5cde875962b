#include "sdk/link/session/testing/WholeLink.h"

#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/login/QelOAuthLoginManager.h"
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
#include "sdk/link/session/QelMMSManager.h"
#include "sdk/link/session/QelSessionMonitor.h"
#include "sdk/link/session/QelWifiAuthManager.h"
#include "sdk/runtime/CXPTaskIO.h"

WholeLink::WholeLink(std::shared_ptr<TestPhone> facts, const std::filesystem::path& folder,
                     const base::Deployment& deployment)
    : phone(std::move(facts)) {
  QelContext* const all = &context;
  context.task = std::make_shared<CXPTaskIO>("main");
  context.task->Start();
  context.taskManager = std::make_shared<QelTaskManager>();
  context.notificationCenter = std::make_shared<NotificationCenter>();
  context.dataSource = std::make_shared<QelDataSource>(phone);
  context.statisticsReportManager = reports;
  context.configManager = std::make_shared<ConfigManager>(folder / "config.xml", deployment);
  context.configManager->loadConfigFromFile();
  AppInfo& app = context.configManager->appInfo;
  app.appType = 1;
  app.appId = 1000;
  app.puv = "V1_IPH";
  app.deviceInfo = "a phone";
  context.configHandler = std::make_shared<ConfigHandler>(
      context.configManager, [all] { return all->dataSource->getWifiBssid(); });
  context.requestManager = std::make_shared<QelRequestManager>(all);
  context.requestMonitor = std::make_shared<QelRequestMonitor>(all);
  context.pushManager = std::make_shared<QelPushManager>(all);
  context.ipStrategyManager = std::make_shared<IPStrategyManager>(all);
  context.bgIpStrategyManager =
      std::make_shared<IPStrategyManager>(all, IPStrategyManager::Mode::Background);
  context.sessionManager = sessions = std::make_shared<QelSessionManager>(all);
  context.heartbeatManager = std::make_shared<QelHeartbeatManager>(all);
  context.mmsManager = std::make_shared<QelMMSManager>(all);
  context.horseRaceManager = std::make_shared<QelHorseRaceManager>(all);
  context.dnsManager = std::make_shared<QelDNSManager>(all);
  context.wifiAuthManager = std::make_shared<QelWifiAuthManager>(all);
  context.baseLineTester = std::make_shared<QelBaseLineTester>(all);
  context.sessionMonitor = std::make_shared<QelSessionMonitor>(all);
  context.httpModeMonitor = std::make_shared<QelHttpModeMonitor>(all);
  useLogin<QelOAuthLoginManager>(QelLoginType::Gabblo);

  context.configHandler->init();
  context.requestManager->init();
  sessions->init();
  context.horseRaceManager->init();
  context.wifiAuthManager->init();
  const auto ping = std::make_shared<QelPingSender>(all);
  onTask([&] {
    context.ipStrategyManager->reload();
    context.bgIpStrategyManager->reload();
    ping->init();
  });
  context.requestManager->setRequestProcessor(ping);
}

WholeLink::~WholeLink() {
  context.tearDown();
}

void WholeLink::onTask(const std::function<void()>& step) {
  CXPTaskBase::RunAndWait(context.task, context.task, step);
}

std::shared_ptr<LoginOutcome> WholeLink::signIn(const std::string& code) {
  listener_ = std::make_shared<LoginOutcome>();
  loginManager->login({{QelLoginInfoType::OAuthCode, code}}, listener_);
  return listener_;
}

void WholeLink::signInAgain(const std::string& uin) {
  listener_ = std::make_shared<LoginOutcome>();
  loginManager->login(uin, listener_);
  sessions->start();
}

std::shared_ptr<TransferRecorder> WholeLink::ask(const std::string& command,
                                                 const std::string& data, base::Millis timeout,
                                                 int retries) {
  const auto outcome = std::make_shared<TransferRecorder>();
  QelRequestData request;
  request.seqNo = context.requestManager->generateSeqNo();
  request.callback = outcome;
  request.command = command;
  request.data = data;
  request.timeout = timeout;
  request.retryCnt = retries;
  CXPTaskBase::Run(context.task, context.task, [this, request] {
    context.requestManager->send(QelRequestFactory::buildRequest(request, &context));
  });
  return outcome;
}

void WholeLink::setNetwork(const std::string& status, const std::string& apn,
                           const std::string& bssid) {
  phone->facts["networkstatus"] = status;
  phone->facts["apn"] = apn;
  phone->facts["wifibssid"] = bssid;
  context.notificationCenter->postNotification(QelReachabilityChanged);
}
