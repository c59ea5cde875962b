#pragma once

#include "sdk/login/engine/AuthexTransport.h"

/// A client of the side channel. Called on the login queue, once for each request that was sent and
/// not reset; it may send the next one from inside the call.
class AuthexTranCallbackProtocol {
 public:
  virtual ~AuthexTranCallbackProtocol() = default;
  virtual void tranSuccessWithData(const QByteArray& /*payload*/) {}
  /// 1: the connection failed. 16: refused, or unreadable. 180: the server refuses the key
  /// exchange; repeat the request from inside this call.
  virtual void tranFailed(int /*result*/, const QString& /*message*/) {}
};

/// The side channel of the login server, for registration, QR codes, the device lock and reports.
/// One request at a time. Lives on authexRunQueue(), in a shared pointer.
class AuthexTranSdk : public AuthexTransport::Delegate,
                      public std::enable_shared_from_this<AuthexTranSdk> {
 public:
  enum Result { sent = 0, noTicket = 2, busy = 6, notBuilt = 17, noConnection = 18 };

  explicit AuthexTranSdk(std::weak_ptr<AuthexTranCallbackProtocol> delegate = {})
      : tranDelegate_(std::move(delegate)) {}
  void setTranDelegate(std::weak_ptr<AuthexTranCallbackProtocol> delegate);

  /// Under the account's ticket "ST" for the application.
  Result sendToAuthexTran(const QString& account, uint32_t appid, uint32_t role,
                          const QByteArray& data, bool isECDH = false);
  /// Without a ticket.
  Result sendToAuthexTran(uint32_t appid, uint32_t role, const QByteArray& data,
                          bool isECDH = false);
  Result sendToAuthexTranECDH(uint32_t appid, uint32_t role, const QByteArray& data) {
    return sendToAuthexTran(appid, role, data, true);
  }

  /// Ends the request in flight without a word.
  void resetTranProcess();

 private:
  std::optional<Result> refusal(const QByteArray& data) const;
  Result send(AuthexTransport::Request request);
  /// Null when no request is in flight or nobody listens.
  std::shared_ptr<AuthexTranCallbackProtocol> finish();
  void tranSelfSuccess(const QByteArray& payload) override;
  void tranSelfFailed(int result, const QString& message) override;

  std::weak_ptr<AuthexTranCallbackProtocol> tranDelegate_;
  std::shared_ptr<AuthexTransport> transport_;
  bool iInTranProcess_ = false;
};
