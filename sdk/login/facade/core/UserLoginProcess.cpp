#include "sdk/login/facade/core/UserLoginProcess.h"

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/facade/core/LoginResponses.h"
#include "sdk/login/store/log/ErrorLogReport.h"

namespace {

constexpr uint16_t kClientVersion = 8001;

int returnValue(AuthexProtocol::StepResult result) {
  switch (result) {
    case AuthexProtocol::sent:
      return AuthexResult::sent;
    case AuthexProtocol::connectRefused:
      return AuthexResult::networkError;
    case AuthexProtocol::noConnection:
      return AuthexResult::noConnection;
    default:
      return AuthexResult::refused;
  }
}

}  // namespace

UserLoginProcess::UserLoginProcess(LoginContext& context, int64_t tag)
    : context_(context),
      tag_(tag),
      answers_(std::make_shared<LoginResponses>(*this)),
      engine_(std::make_shared<AuthexProtocol>(kClientVersion, context.platform->dwMyPubNo,
                                               context.platform->dwMyClientType, answers_)) {}

void UserLoginProcess::begin(State state, const QString& recordType, const LoginRequest& request) {
  closeRecord(0);
  login.state = state;
  login.request = request;
  if (request.subAppid == 0) login.request.subAppid = context_.subAppid;
  login.record.emplace(recordType);
  ErrorLogReport::singleton()->setUserAccount(request.account);
}

int UserLoginProcess::send(const char* name, Step step) {
  stepName_ = name;
  step_ = std::move(step);
  const int result = returnValue(step_(*engine_));
  login.awaitsResponse = result == AuthexResult::sent;
  return result;
}

bool UserLoginProcess::repeatStep() {
  if (step_ && !std::exchange(hasRepeated_, true)) {
    authexInfo("%s  trying %u times", stepName_, 1);
    if (send(stepName_, step_) == AuthexResult::sent) return true;
  }
  authexError("PROTOCOL_CLT_RETRY retry ERROR!!!");
  return false;
}

void UserLoginProcess::resetEcdhBackSig() {
  authexInfo("reset ECDH, cur flag:%d.", login.ecdhBackSig.has_value());
  login.ecdhBackSig.reset();
  hasRepeated_ = false;
}

void UserLoginProcess::end(int result) {
  closeRecord(result);
  authexInfo("resetLoginProcess: %d", tag_);
  engine_->resetProtocol();
  login = {};
  step_ = nullptr;
  hasRepeated_ = false;
}

void UserLoginProcess::closeRecord(int result) {
  if (!login.record) return;
  const QVariantMap record = std::exchange(login.record, std::nullopt)->finished(result);
  if (const auto sink = ErrorLogReport::singleton()->logDelegate()) sink->loginInfo(record);
  context_.processLog->writeDictTofile(record);
}
