#pragma once

#include "sdk/login/engine/DevLockCmd.h"
#include "sdk/login/facade/HostLink.h"
#include "sdk/login/facade/channel/TranClient.h"
#include "sdk/login/store/device/AuthexDevLocStatusInfo.h"

/// How each request about the device lock ends, told on the main queue. Held weakly. Codes are 1
/// for the network and 16 for the rest. A failure that is not overridden goes to onDevLockFail().
class AuthexDevLockDelegate {
 public:
  virtual ~AuthexDevLockDelegate() = default;

  virtual void onQueryStatusSucc(uint32_t /*devSetup*/, const AuthexDevLocStatusInfo&) {}
  virtual void onAskSmsSucc(uint16_t /*availMsgCnt*/, uint16_t /*timeLimit*/) {}
  virtual void onOpenDevLockSucc() {}
  virtual void onCloseDevLockSucc() {}

  virtual void onQueryStatusFail(int code, const AuthexErrInfo& error) {
    onDevLockFail(code, error);
  }
  virtual void onAskSmsFail(int code, uint16_t /*availMsgCnt*/, uint16_t /*timeLimit*/,
                            const AuthexErrInfo& error) {
    onDevLockFail(code, error);
  }
  virtual void onCheckSmsCodeFailed(const AuthexErrInfo& error) { onDevLockFail(16, error); }
  virtual void onOpenDevLockFail(int code, const AuthexErrInfo& error) {
    onDevLockFail(code, error);
  }
  virtual void onCloseDevLockFail(int code, const AuthexErrInfo& error) {
    onDevLockFail(code, error);
  }
  /// Also for a response that is not understood.
  virtual void onDevLockFail(int /*code*/, const AuthexErrInfo&) {}
};

/// Turns the device lock of a logged-in account on and off. To turn it on: query, ask for an SMS,
/// check its code. A request answers 0 when it has gone out, 6 when it is not its turn, 17 when it
/// cannot be built. Any thread; make it with std::make_shared. The app does not use it yet.
class AuthexDevLockSdk final : public TranClient {
 public:
  AuthexDevLockSdk(uint32_t appid, uint32_t subAppid, uint32_t smsAppid,
                   const std::weak_ptr<AuthexDevLockDelegate>& delegate);

  /// Begins anew.
  int queryDevLockStatus(const QString& account);
  int askDevLockSms(const QString& account);
  int checkDevLockSms(const QString& account, const QString& code);
  int checkDevLockSmsSig(const QString& account, const QByteArray& smsSig);
  /// Without an SMS, where the query has allowed it.
  int openDevLockDirectly(const QString& account);
  int closeDevLock(const QString& account);

  int setMsgType(uint16_t queryStatus, uint16_t getSms, uint16_t checkSms);
  void resetDevLockProcess();

 private:
  enum class Status { idle, querying, askingSms, checking, closing };
  using Encoder = std::function<int(QByteArray& request)>;

  /// Only a request that has gone out changes the status.
  int send(const QString& account, Status next, const char* encoderName, const Encoder& encode);
  int check(const QString& account, const QString& code, const QByteArray& smsSig);

  void tranSuccessWithData(const QByteArray& data) override;
  void tranFailed(int code, const QString& msg) override;
  void succeeded(Status request);
  std::optional<AuthexDevLocStatusInfo> getQueryStatusDetail() const;
  void distributeDevLockFail(Status request, int code, const AuthexErrInfo& error) const;
  void returnDevLockFail(int code, const QString& text) const;

  const HostLink<AuthexDevLockDelegate> host_;
  const uint32_t appid_;
  DevLockCmd command_;
  Status status_ = Status::idle;
  uint32_t uin_ = 0;
};
