#pragma once

#include <memory>

#include "sdk/login/engine/AuthexSelfCallBackProcotol.h"
#include "sdk/login/engine/FrameConnection.h"
#include "sdk/login/engine/LoginStep.h"
#include "sdk/login/store/tickets/MemSig.h"
#include "sdk/login/wire/NoticePackage.h"

/// The engine of one login session: builds the request of each step from its TLV store, sends it,
/// sends it again to the next server when the connection is lost, files the reply and tells the
/// session what the reply code means. One step at a time. Lives on authexRunQueue(), in a shared
/// pointer.
class AuthexProtocol : public TlvStore,
                       public FrameConnection::Owner,
                       public std::enable_shared_from_this<AuthexProtocol> {
 public:
  /// What starting a step gives. Only after `sent` does the delegate hear more.
  enum StepResult : uint8_t { sent = 0, connectRefused = 1, notBuilt = 4, noConnection = 5 };

  AuthexProtocol(uint16_t clientVersion, uint32_t pubNo, uint32_t clientType,
                 std::weak_ptr<AuthexSelfCallBackProcotol> delegate);

  /// Ends the step in flight without a word and forgets the login, but for the application's
  /// records and ids.
  void resetProtocol();

  /// A null host goes back to the server lists.
  bool setServerIp(const QString& host, uint16_t port);
  void setSrcAppid(uint32_t srcAppid, uint32_t srcSubAppid, uint32_t dstAppid,
                   uint32_t dstSubAppid);
  /// Does nothing for an empty list or bitmap. False for more than 10 applications.
  bool setOtherAppidList(const std::vector<uint32_t>& appids, uint32_t bitmap);
  void setPkgHeadUin(uint32_t uin);
  uint32_t pkgHeadUin() const { return pkgHead_.dwUin; }

  /// The password ticket "TGTGT" for the application of the record 0x100. With a name, or with the
  /// source 3, `mUin` salts its key. None when the random source fails.
  std::optional<MemSig> genTGTGTbyPasswd(const QByteArray& passwordMd5, uint64_t uin, uint8_t flag,
                                         uint32_t sigSrc, uint64_t mUin,
                                         const QString& name = {}) const;

  // The steps. A null noPicSig is left out.

  StepResult loginWithPasswd(const MemSig& tgtgt, const QByteArray& noPicSig, uint8_t loginFlag);
  StepResult nameToUin() { return start({LoginSubCommand::nameToUin}); }
  StepResult checkPic() { return start({LoginSubCommand::checkPic}); }
  StepResult refreshPic() { return start({LoginSubCommand::refreshPic}); }
  StepResult checkChallenge(uint32_t calculationMs);
  StepResult checkSmsCode() { return start({LoginSubCommand::checkSmsCode}); }
  StepResult refreshSmsCode() { return start({LoginSubCommand::refreshSmsCode}); }
  StepResult negotiateSecGUID() { return start({LoginSubCommand::negotiateSecGuid}); }
  StepResult checkSmsVerifyLoginAccount() { return start({LoginSubCommand::checkSmsLoginAccount}); }
  StepResult checkSmsVerifyLoginCode() { return start({LoginSubCommand::checkSmsLoginCode}); }
  StepResult refreshSmsVerifyLoginCode() { return start({LoginSubCommand::refreshSmsLoginCode}); }
  StepResult exchangeSig(const MemSig& tgt);
  StepResult exchangeSigWithNoPicSig(const MemSig& tgtgt, const QByteArray& noPicSig);
  StepResult exchangeSigByD2(const MemSig& tgt, const MemSig& d2);
  /// Needs the records 0x148 and 0x153.
  StepResult quickLogin(const MemSig& tgtgt, const QByteArray& noPicSig);

  /// Steps connect by themselves.
  StepResult connectToRemortServer();
  /// A step in flight ends without a word.
  void disconnect();

  uint8_t cReplyCode() const { return cReplyCode_; }
  /// 1 once a reply has said that account, password or input must be corrected.
  int replyCodeActionType() const { return replyCodeActionType_; }

  /// Asks the notice service about a failure, at most once between two resets and only if the
  /// server allows it, then calls back with its words and the code 257 in the record, or with the
  /// record as it was. After up to 10 seconds, or at once; never after a reset.
  void applyNotice(const AuthexErrInfo& error, bool isTimeout, uint32_t errorCode,
                   std::function<void(const AuthexErrInfo&)> callback);
  bool haveGetNoticeInfo = false;

 private:
  void addApplicationTlvs(uint16_t clientVersion, uint32_t pubNo);

  StepResult start(LoginStep step);
  /// Null when a key is missing.
  QByteArray geneECDHReqPkg(const QByteArray& body, bool isEcdhBack);
  void endStep();

  void didLoseConnection(const platform::Error& error) override;
  void reportLostServer(const platform::Error& error);
  bool resend();
  void networkInfoReport(int16_t result, const QString& text = {});

  // In AuthexProtocolReplies.cpp.
  void didReceiveFrame(const std::optional<QByteArray>& rest, qsizetype size) override;
  std::optional<QByteArray> openReply(const QByteArray& rest) const;
  bool decodeReply(const QByteArray& body);
  bool file(const AuthexTlvPtr& record);
  bool fileSalt(const AuthexTlvPtr& record);
  bool fileContainer(const QByteArray& value);
  bool fileTicketBlock(const QByteArray& value);
  void dropStaleDA2() const;
  void updateIPList() const;
  void dispatch();
  void judge(AuthexErrInfo error);
  void recvPkgError(qsizetype size);
  void failStep(int result, const QString& message);

  // In AuthexProtocolNotices.cpp.
  /// Seconds to wait for a notice; 0 for no query.
  int canGetNoticeInfo();
  NoticeRequest noticeRequest(bool isTimeout, uint32_t errorCode) const;

  const std::weak_ptr<AuthexSelfCallBackProcotol> protocolDelegate_;
  AuthexPkgHead pkgHead_;
  std::shared_ptr<FrameConnection> connection_;

  std::optional<LoginStep> step_;
  uint16_t retryTimes_ = 0;
  int64_t startTimeMs_ = 0;
  ProcessNetworkInfo stInfo_;
  /// The random key of the latest frame, and the key of the tickets to come.
  QByteArray sKey_;
  QByteArray A1_Key_ = QByteArray(kAuthexKeySize, '\0');

  uint8_t cReplyCode_ = 0;
  int replyCodeActionType_ = 0;
  bool replyHasDA2_ = false;
  /// Tells a notice for the login before from one for this.
  uint64_t resets_ = 0;
};
