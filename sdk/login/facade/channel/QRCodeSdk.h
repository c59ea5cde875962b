#pragma once

#include "sdk/login/facade/HostLink.h"
#include "sdk/login/facade/channel/TranClient.h"
#include "sdk/login/store/tickets/MemSig.h"
#include "sdk/login/wire/QRCodeCommands.h"

/// How each request of a login by QR code ends, told on the main queue. Held weakly.
class QRCodeDelegate {
 public:
  virtual ~QRCodeDelegate() = default;

  /// `appName` is that of the application that shows the code.
  virtual void qrCodeVerify_succ(uint32_t /*startTime*/, const QString& /*appName*/) {}
  virtual void qrCodeVerify_failed(int /*code*/, const QString& /*msg*/) {}
  virtual void qrCodeConfirm_succ(uint32_t /*startTime*/, const QString& /*appName*/) {}
  virtual void qrCodeConfirm_failed(int /*code*/, const QString& /*msg*/) {}

  /// Valid for `expireTime` seconds; query every `queryTime` seconds.
  virtual void showQrPic_succ(const QByteArray& /*picture*/, uint32_t /*expireTime*/,
                              uint16_t /*queryTime*/) {}
  /// The code has been pushed to a phone as well.
  virtual void showQrPic_succWithPush(const QByteArray& picture, uint32_t expireTime,
                                      uint16_t queryTime) {
    showQrPic_succ(picture, expireTime, queryTime);
  }
  virtual void showQrPic_failed(int /*result*/, const QString& /*msg*/) {}
  /// The account has a remembered password now: log in with it.
  virtual void auth_succ(uint64_t /*uin*/) {}
  /// Also while nobody has confirmed the code yet.
  virtual void auth_failed(int /*result*/, const QString& /*msg*/) {}

  /// Of any request: 1 network, 16 refused, 17 not understood.
  virtual void qrCodeFailed(int /*code*/, const QString& /*msg*/) {}
};

/// Both sides of a login by QR code: the device that shows a code and waits, and the one that is
/// logged in and scans it. A request answers 0 when it has gone out, 6 when it is not its turn, 17
/// when it cannot be built. Any thread; make it with std::make_shared. The app does not use it yet.
class QRCodeSdk final : public TranClient {
 public:
  static constexpr int kNoLoginCode = 2;

  explicit QRCodeSdk(const std::weak_ptr<QRCodeDelegate>& delegate) : host_(delegate) {}

  int getQRPic(uint32_t appid, uint32_t subAppid, const std::optional<QRParams>& params = {});
  int queryQRconfirm(uint32_t appid);
  QByteArray getQueryTlvDataBy(uint16_t tag) const;

  int verifyQRCode(const QString& scanned, const QString& account, uint32_t appid);
  /// After a verification. The data goes along under a tag from 1 to 63.
  int confirmQRCode(const QString& scanned, int tag = 0, const QByteArray& data = {});
  /// Further tags that the response of a verification is to hold; false when there is no more room.
  bool addVryQRReqTlv(uint16_t tag);
  void clearVryQRReqTlv();
  QByteArray getVerifyTlvDataBy(uint16_t tag) const;
  /// For the next confirmation; false unless the tag is from 1 to 64.
  bool addConfirmUploadTlv(uint16_t tag, const QByteArray& data);

  /// The signature in the text of a login code; none for any other text.
  static std::optional<QByteArray> parseQRCode(const QString& scanned);
  static bool isValiedLoginQRCode(const QString& scanned) {
    return parseQRCode(scanned).has_value();
  }
  static uint32_t getAppidByLoginQRCode(const QString& scanned);

 private:
  enum class State { idle, verifying, verified, confirming, fetching, querying };

  bool isIn(State needed) const;
  void fillScanner(QRScannerCmd& command, const QByteArray& signature) const;
  void addPasswordTicket(QRScannerCmd& command) const;
  /// Only a command that has gone out changes the state and becomes the current one.
  int send(const std::shared_ptr<QRCodeCmd>& command, State next);

  void tranSuccessWithData(const QByteArray& data) override;
  void tranFailed(int code, const QString& msg) override;
  void fetched(const QRCodeCmd_0x31& response);
  void queried(const QRQueryCmd& response);
  void verified(const QRVerifyCmd& response);
  void confirmed(const QRConfirmCmd& response);

  const HostLink<QRCodeDelegate> host_;
  State iQRCodeState_ = State::idle;
  std::shared_ptr<QRCodeCmd> qrCodeCmd_;
  uint32_t accountUin_ = 0;
  MemSig accountTGTSig_;
  QRWantedTags wantedTags_;
  QMap<int, QByteArray> uploadTlvDataDic_;
};
