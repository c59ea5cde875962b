#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>
#include <functional>
#include <mutex>
#include <optional>

/// True for an account name, false for an account number.
bool isPlatNameAccount(const QString& account);
/// "86-138..." without its country, "1-555..." as "001555..."; null for 50 characters or more.
QString PhoneNoConvert(const QString& phone);

/// The login SDK's configuration file: the device's GUID and small settings for each account.
/// Setters replace the file in one step and tell whether they could. Readers never wait for the
/// disk. Any thread.
class AuthexConfig {
 public:
  /// What proves this device to the server for one account.
  struct SecGuidInfo {
    QByteArray secG;
    QByteArray devPwd;
    QByteArray randSeed;
  };

  AuthexConfig();
  /// The file was missing or unreadable at the start.
  bool isNew() const { return isNew_; }

  QVariant configObjectForKey(const QString& key) const;
  bool setConfigObject(const QVariant& value, const QString& key);

  /// The number of an account that is given by number or by a known name; blanks around it do not
  /// count.
  std::optional<uint32_t> uinOfAccount(const QString& account) const;
  bool setNameToConfig(const QString& name, uint32_t uin);
  bool clearNameToUin(const QString& name);

  /// The remembered password, as a coded and encrypted ticket. Null when there is none.
  QByteArray pwdSigUser(uint32_t uin) const;
  QByteArray noPicSigUser(uint32_t uin) const;
  /// When the file cannot be written, the old values stay in memory too.
  bool setSavePwdSigToConfig(const QByteArray& pwdSig, const QByteArray& noPicSig, uint32_t uin);
  bool clearPwdSigUser(uint32_t uin);

  SecGuidInfo secGuidInfo(uint32_t uin) const;
  bool setSaveSecGUIDInfoToConfig(const SecGuidInfo& info, uint32_t uin);
  bool setSaveRandSeedToConfig(const QByteArray& seed, uint32_t uin);

  QByteArray ksidOfAccount(const QString& account) const;
  bool setKsidToConfig(const QByteArray& ksid, const QString& account);

  /// 0 only for an account that is known to have no password.
  uint32_t getNoPwdFlagForUser(const QString& account) const;
  bool setNoPwdFlagToConfig(uint32_t flag, const QString& account);

  /// Seconds for which tickets of a TLV tag are valid; 0 when the server has not said.
  uint32_t sigVailidateBySigType(uint32_t tag) const;
  /// In memory only, until writeSigTimeToFile().
  void setSigVailidateTime(uint32_t seconds, uint32_t tag);
  bool writeSigTimeToFile();

  bool resetLastLoginInfo(const QString& sdkVersion, const QString& appVersion);
  uint32_t lastLoginTime() const;
  QString lastLoginSdkVer() const;
  QString lastLoginAppVer() const;

 private:
  using Edit = std::function<void(QVariantMap&)>;
  enum class OnFailure { keep, rollBack };

  QVariant entry(const QString& dictionary, const QString& key) const;
  /// None removes the entry.
  bool setEntry(const QString& dictionary, const QString& key, const QVariant& value);
  bool save(const Edit& edit, OnFailure onFailure = OnFailure::keep);

  const QString filePath_;
  bool isNew_ = false;
  /// Held by whoever changes the values; also guards what the file is known to hold.
  std::mutex writeMutex_;
  QVariantMap saved_;

  mutable std::mutex mutex_;
  QVariantMap values_;
};
