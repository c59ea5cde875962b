#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "sdk/login/store/AuthexConfig.h"
#include "sdk/login/store/LoginNetwork.h"
#include "sdk/login/store/LoginUsers.h"
#include "sdk/login/store/device/DeviceGuid.h"
#include "sdk/login/store/servers/RemortServerList.h"
#include "sdk/login/store/servers/WebDomains.h"
#include "sdk/login/store/tickets/TicketStore.h"

/// Everything that the login SDK knows of this phone and keeps on it. One for each program; its
/// files are read when it is first asked for. Any thread, but for `pending`.
class AuthexPlatformInfo : public LoginNetwork {
 public:
  struct EcdhKeys {
    QByteArray ecdhShareKey;   // 16 bytes
    QByteArray ecdhCliPubKey;  // a compressed point
  };
  /// What steps of a login leave for later ones. On the login queue.
  struct Pending {
    std::optional<MemSig> deviceSig;

    uint8_t cSmsVerifyLoginFlag = 0;
    QString SmsVerifyLoginPhone;
    uint64_t ddwSmsVerifyLoginUin = 0;
    uint64_t ddwSmsVerifyLoginMUin = 0;
    uint64_t ddwRandSalt = 0;
    QByteArray mVerifyLoginPassWordMd5;

    QByteArray qrSig;
    uint8_t needWta1 = 0;  // the confirmation of a QR code must carry the password ticket
    QByteArray scan_A1Key;
  };

  static const std::shared_ptr<AuthexPlatformInfo>& shared();
  AuthexPlatformInfo();

  ReadFailures cReadFailFlag = 0;
  const LoginDevice device;
  AuthexConfig config;
  DeviceGuid deviceGuid;
  TicketKeys keys;
  TicketStore tickets;
  RemortServerList stServerinfo;
  LoginUsers loginUsers;
  WebDomains domains;
  Pending pending;

  std::atomic<uint32_t> dwMyVer = 0;
  std::atomic<uint32_t> dwMyPubNo = 0;
  std::atomic<uint32_t> dwMyClientType = 0;
  std::atomic<int32_t> dwDiffTime = 0;   // the server's time minus ours, in seconds
  std::atomic<uint32_t> dwClientIP = 0;  // as the server saw it
  std::atomic<int32_t> lang = 0;         // 1033 English, 1028 Traditional, else Simplified Chinese
  std::atomic<uint8_t> cCanWebVerify = 0;

  QByteArray guid() const { return deviceGuid.guid(); }
  QString guidForReport() const { return guid().toBase64(); }
  /// The version text that the host gave.
  QString appVer() const;
  void setAppVer(const QString& version);
  uint32_t serverTime() const;
  /// The account's own, else the device's; null when there is neither.
  QByteArray ksidForUser(const QString& account) const;

  /// Made at the first call that succeeds and kept from then on. None without the server's key in
  /// the deployment, or when the library refuses: then no request may go out.
  std::optional<EcdhKeys> ecdhKeys();

  /// Codes and encrypts the password ticket and stores it for the account. Gives what was stored;
  /// null when it could not be, and then the old one stays.
  QByteArray savePwdSig(uint32_t uin, const MemSig& tgtgt, const QByteArray& noPicSig);
  /// None when the bytes are damaged or belong to another account.
  std::optional<MemSig> decodeUserPwdSigData(const QByteArray& pwdSig, uint32_t uin) const;
  /// The proof that this device has been admitted to the account; null when it never was.
  QByteArray generateSecGUID_DA1(uint32_t uin, uint32_t appid, uint32_t subAppid) const;
  /// New values for the salt and seed that the server has sent. Nothing is stored yet.
  AuthexConfig::SecGuidInfo generateSecGUID_SecG(const QByteArray& salt,
                                                 const QByteArray& randSeed) const;

 private:
  mutable std::mutex mutex_;
  QString appVer_;
  std::optional<EcdhKeys> ecdhKeys_;
};
