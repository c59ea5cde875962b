#pragma once

#include "sdk/login/engine/FrameConnection.h"
#include "sdk/login/store/tickets/MemSig.h"
#include "sdk/login/wire/LoginFrame.h"
#include "sdk/login/wire/TransportBody.h"

/// Comes with a reply and goes back with the next request.
constexpr uint16_t kEcdhBackTag = 0x172;

/// Carries one packet of another sub-protocol to the login server and brings the answer back. Lives
/// on authexRunQueue(), in a shared pointer.
class AuthexTransport : public FrameConnection::Owner,
                        public std::enable_shared_from_this<AuthexTransport> {
 public:
  enum Result { sent = 0, connectionLost = 1, noConnection = 5, refused = 16, notBuilt = 17 };

  class Delegate {
   public:
    virtual ~Delegate() = default;
    virtual void tranSelfSuccess(const QByteArray& payload) = 0;
    /// With 180 the server refuses the key exchange: a request that is sent from inside this call,
    /// and only such a one, goes without it.
    virtual void tranSelfFailed(int result, const QString& message) = 0;
  };

  struct Request {
    uint32_t uin = 0;
    uint32_t appid = 0;
    uint32_t role = 0;
    TransportType type = transportPlain;
    std::optional<MemSig> st{};
    QByteArray a2{};
    QByteArray data{};
    uint32_t serverTime = 0;
    bool isECDH = false;
  };

  explicit AuthexTransport(std::weak_ptr<Delegate> delegate) : delegate_(std::move(delegate)) {}

  Result sendToAuthexTran(const Request& request);
  /// Ends the request in flight without a word.
  void resetTransport();
  uint8_t cReplyCode() const { return cReplyCode_; }

 private:
  bool connectToRemortServer();
  QByteArray innerBlock(const Request& request) const;
  /// Null when the request is too large or a key is missing.
  QByteArray frameOf(const Request& request);

  void didReceiveFrame(const std::optional<QByteArray>& rest, qsizetype size) override;
  void didLoseConnection(const platform::Error& error) override;
  std::optional<TransportReply> openReply(const QByteArray& rest);
  void fallBack(Delegate& delegate, const QByteArray& payload);

  const std::weak_ptr<Delegate> delegate_;
  std::shared_ptr<FrameConnection> connection_;
  QByteArray sKey_;
  QByteArray A1_Key_;
  uint8_t cReplyCode_ = 0;
  bool isEcdhEnable_ = true;
  QByteArray ecdhBackSig_;
};
