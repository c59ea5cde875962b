#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/login/QelLoginCallback.h"
#include "sdk/link/request/QelRequestFactory.h"

class QelContext;

/// One kind of login: signs in and out, keeps what proves the account, and tells requests what they
/// have to carry. This one stands for "no login"; the other kinds derive from it.
///
/// Any thread may call. Whatever changes the login is one step on the SDK task, which the caller
/// waits for; the callback is called there too. Each sign-in, sign-out and reset begins a new
/// attempt; what an earlier one still brings is dropped.
class QelLoginManager : public QelLogin, public std::enable_shared_from_this<QelLoginManager> {
 public:
  explicit QelLoginManager(QelContext* context);
  ~QelLoginManager() override;

  /// Signs in with what is known of the account. 0 when it has begun; its end comes by the
  /// callback, which is held weakly. Other codes are the link's.
  int login(const QelLoginInfo& info, const std::shared_ptr<QelLoginCallback>& callback);
  /// Takes up an account that has signed in before. Asks nobody and reports nothing.
  int login(const std::string& uin, const std::shared_ptr<QelLoginCallback>& callback);
  int logout() override;
  /// When the account ends with it, its requests fail as cancelled.
  void reset(bool clearLoginInfo) override;
  /// Ends a sign-in that somebody else has carried out. False when it had ended already.
  bool finishLogin(bool success);
  void setCallback(const std::shared_ptr<QelLoginCallback>& callback);

  QelLoginState state() const;
  /// How the account stands, as far as it is stored.
  virtual QelLoginState getUserLoginState(const std::string& uin);
  /// Forgets the account.
  void clearLoginInfo(const std::string& uin);

  std::string getLoginInfoByType(QelLoginInfoType type) override;
  std::string getLoginInfoByType(const std::string& uin, QelLoginInfoType type);
  void setLoginInfoByType(QelLoginInfoType type, const std::string& value) override;
  void storeLoginInfo() override;

  std::string getUin() override { return "999"; }
  std::string getUid() override { return ""; }
  int64_t getWid() override;

  bool isTransferRequestNeedAuth() override { return false; }
  bool isTransferRequestNeedEncrypt() override { return false; }
  bool isAuthReady() override { return true; }
  bool isEncryptKeyReady() override;
  void renewEncryptKey() override;
  bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;
  void needReLogin(const std::string& message) override;
  const QelCommandNames& commandNames() const override { return names_; }

 protected:
  /// What of an account is stored, and what of it a known account needs back.
  virtual std::vector<QelLoginInfoType> storedKeys() const { return {}; }
  virtual std::vector<QelLoginInfoType> loadedKeys() const { return {}; }
  /// On the SDK task, with a network: what a sign-in does after the checks.
  virtual void startLogin() { succeed(); }
  /// On the SDK task: asks the server for a B2 ticket and its key, which ends in keyObtained() or
  /// keyFailed(). Never asked twice at once. Anything but 0 tells why it did not ask.
  virtual int requestKey() { return QelErrorCode::CannotComplete; }
  /// What a reset does with the account: as asked, keep what is in memory, or also forget what is
  /// stored.
  enum class OnReset { AsAsked, Keep, Forget };
  virtual OnReset onReset() const { return OnReset::AsAsked; }

  /// The callback hears of a success while the state is still Logining.
  virtual bool reportsBeforeOnline() const { return true; }

  /// Signs in by obtaining a key.
  void loginWithKey();
  /// The key and all else of the response have been set. Ends the sign-in, if it was for one, and
  /// lets waiting requests go.
  void keyObtained(bool store = true);
  void keyFailed(const QelErrorInfos& error);

  void succeed();
  void fail(const QelErrorInfos& error);

  /// Sends a request that belongs to this attempt; its number, which is set here.
  int64_t send(QelRequestData request);
  /// The number of the present attempt.
  uint64_t attempt() const;
  /// Runs what a request brings, unless another attempt has begun since this was made.
  std::function<void(const std::function<void()>&)> ofThisAttempt();

  // The account's information in memory.
  std::string info(QelLoginInfoType type) const;
  void setInfo(QelLoginInfoType type, const std::string& value);
  QelLoginInfo allInfo() const;
  void loadLoginInfo();
  /// Those that are not in memory keep their stored values.
  void store(const std::vector<QelLoginInfoType>& keys);

  void onTask(std::function<void()> body);
  void onTaskAndWait(const std::function<void()>& body);
  /// Null, and logged, when it is gone.
  std::shared_ptr<QelLoginCallback> callback() const;
  void setCurrentUin(const std::string& uin, bool save);

  QelContext* const context_;
  QelCommandNames names_;

 private:
  int begin(const QelLoginInfo& info, const std::shared_ptr<QelLoginCallback>& callback);
  void resume(const std::string& uin, const std::shared_ptr<QelLoginCallback>& callback);
  void goOnline();
  void sendLogoff();
  void logoutEnded(const std::function<void(QelLoginCallback&)>& tell);
  uint64_t beginAttempt(QelLoginState state, const std::shared_ptr<QelLoginCallback>& callback,
                        const std::optional<QelLoginInfo>& info = std::nullopt);
  void postKeyReady();

  mutable std::mutex mutex_;
  QelLoginInfo info_;
  QelLoginState state_ = QelLoginState::OffLine;
  std::weak_ptr<QelLoginCallback> callback_;
  uint64_t attempt_ = 0;
  /// Requests of this attempt that may still run.
  std::vector<int64_t> requests_;
  bool keyRequested_ = false;

  /// On the SDK task only.
  qel::Alarm limit_;
  bool hadAccount_ = false;
};
