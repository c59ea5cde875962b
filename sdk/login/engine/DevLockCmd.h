#pragma once

#include "sdk/login/store/AuthexErrInfo.h"
#include "sdk/login/wire/DevLockPacket.h"

/// Builds the four requests of the device lock and reads their replies. It keeps the records of all
/// replies since the last reset, because later requests carry some of them. On the login queue.
/// The app does not use it yet.
class DevLockCmd {
 public:
  /// What the encoders give: each appends its request, or nothing.
  enum Result { ok = 0, tooLarge = -1, missingTlv = -2 };

  DevLockCmd(uint32_t appid, uint32_t subAppid, uint32_t smsAppid);
  void resetProtocol();

  /// Of the next request; a reply overwrites it.
  DevLockHead head;
  uint16_t wMsgType_QueryStatus = devLockQueryStatus;
  uint16_t wMsgType_GetSms = devLockGetSms;
  uint16_t wMsgType_CheckSms = devLockCheckSms;
  static constexpr uint16_t wMsgType_CloseStatus = devLockClose;

  /// The number of a known account name, else the text itself.
  static QString getUinAccount(const QString& account);

  Result encodeQueryDevLockStatus(const QString& account, QByteArray& out);
  Result encodeAskDevLockSms(QByteArray& out);
  /// An empty code or key is left out.
  Result encodeCheckDevLockSms(const QString& account, QByteArray& out, const QString& code,
                               const QByteArray& sppKey);
  Result closeDevLockSec(const QString& account, QByteArray& out);

  /// One after the other, on the same reader.
  DevLockHead::Result decodeDevLockHead(base::ByteReader& reply);
  bool decodeDevLockTlvList(base::ByteReader& reply);

  const TlvList& devLockTlvList() const { return devLockTlvList_; }
  /// None without a result record.
  std::optional<uint32_t> getServerResult(AuthexErrInfo& tips) const;
  /// Null when missing or empty.
  QByteArray getQuerySig() const;
  QByteArray getSppKey() const;
  std::shared_ptr<const SmsAllowance> getSmsInfo() const;

 private:
  AuthexTlvPtr clientAppInfoTlv(const QString& account) const;
  /// A null record is a missing one.
  Result encode(uint16_t message, const std::vector<AuthexTlvPtr>& records, QByteArray& out);

  const uint32_t dwSubAppId_;
  TlvList devLockTlvList_{DevLockTlv_Factory::initTlvWithTag};
};
