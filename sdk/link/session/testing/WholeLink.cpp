#include "sdk/link/session/testing/WholeLink.h"

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/login/QelOAuthLoginManager.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/universal/LinkAssembly.h"
#include "sdk/runtime/CXPTaskIO.h"

WholeLink::WholeLink(std::shared_ptr<TestPhone> facts, const std::filesystem::path& folder,
                     const base::Deployment& deployment)
    : phone(std::move(facts)) {
  phone->facts["documentpath"] = folder;
  context.statisticsReportManager = reports;
  initWithDataSource(context, std::make_shared<QelDataSource>(phone),
                     {.appId = 1000, .appType = 1, .puv = "V1_IPH", .deviceInfo = "a phone"},
                     deployment);
  sessions = std::static_pointer_cast<QelSessionManager>(context.sessionManager);
  useLogin<QelOAuthLoginManager>(QelLoginType::Gabblo);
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
  send(command, data, outcome, timeout, retries);
  return outcome;
}

void WholeLink::send(const std::string& command, const std::string& data,
                     std::shared_ptr<QelTransferCallback> callback, base::Millis timeout,
                     int retries) {
  QelRequestData request;
  request.seqNo = context.requestManager->generateSeqNo();
  request.callback = std::move(callback);
  request.command = command;
  request.data = data;
  request.timeout = timeout;
  request.retryCnt = retries;
  CXPTaskBase::Run(context.task, context.task, [this, request] {
    context.requestManager->send(QelRequestFactory::buildRequest(request, &context));
  });
}

void WholeLink::setNetwork(const std::string& status, const std::string& apn,
                           const std::string& bssid) {
  phone->facts["networkstatus"] = status;
  phone->facts["apn"] = apn;
  phone->facts["wifibssid"] = bssid;
  context.notificationCenter->postNotification(QelReachabilityChanged);
}
