#include "sdk/login/engine/AuthexProtocol.h"

#include "base/Clock.h"
#include "base/PhoneErrors.h"
#include "base/RandomSource.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/log/ErrorLogReport.h"
#include "sdk/login/store/tickets/SigType.h"
#include "sdk/login/wire/PasswordBlock.h"

namespace {

using Sub = LoginSubCommand;

constexpr uint16_t kMostResends = 3;
constexpr qsizetype kLongestErrorText = 63;
constexpr const char* kNetworkTag = "tag:network";

RemortServerList& servers() {
  return AuthexPlatformInfo::shared()->stServerinfo;
}

/// Never null: that would mark a step without a ticket.
QByteArray keyOf(const MemSig& ticket) {
  return bytesOf(viewOf(ticket.sigKey).substr(0, kAuthexKeySize));
}

LoginStep spendingPassword(Sub subCommand, const MemSig& tgtgt, const QByteArray& noPicSig) {
  LoginStep step{.subCommand = subCommand, .ticketKey = keyOf(tgtgt)};
  step.given.addBytes(0x106, tgtgt.sig);
  if (!noPicSig.isNull()) step.given.addBytes(0x16A, noPicSig);
  return step;
}

}  // namespace

AuthexProtocol::AuthexProtocol(uint16_t clientVersion, uint32_t pubNo, uint32_t clientType,
                               std::weak_ptr<AuthexSelfCallBackProcotol> delegate)
    : protocolDelegate_(std::move(delegate)),
      pkgHead_{.wVersion = clientVersion,
               .wCommand = kLoginCommand,
               .cCmdVer = AuthexPkgHead::login,
               .dwClientType = clientType,
               .dwPubNo = pubNo} {
  authexInfo("Init AuthexProtocol");
  addApplicationTlvs(clientVersion, pubNo);
}

void AuthexProtocol::addApplicationTlvs(uint16_t clientVersion, uint32_t pubNo) {
  const LoginDevice& device = AuthexPlatformInfo::shared()->device;
  auto& wanted = basicTlvToFill<AuthexTlv_0x100>();
  wanted.dwSSOVer = LoginDevice::authexBigVer;
  wanted.dwSubAppID = 1;
  wanted.dwAppClientVer = pubNo;
  wanted.dwGetSig = SigType::tgt | SigType::st;

  basicTlvToFill<AuthexTlv_0x142>().sIdentifier = device.appMainBundleIndentify;
  auto& source = basicTlvToFill<AuthexTlv_0x147>();
  source.sAppVer = device.appBundleShortVersionString;
  source.sAppSig = device.appMainBundleIndentify;
  basicTlvToFill<AuthexTlv_0x116>().dwMiscBitmap = 0x7FFFC;

  auto& pictures = basicTlvToFill<AuthexTlv_0x107>();
  pictures.wPicType = pictures.cCapType = pictures.cPicRetType = 1;

  auto& client = basicTlvToFill<AuthexTlv_0x18>();
  client.dwSSOVer = LoginDevice::authexBigVer;
  client.dwAppClientVer = clientVersion;

  auto& build = basicTlvToFill<AuthexTlv_0x177>();
  build.cTlvVer = 1;
  build.sBuildVer = device.authexIosSdkVer.toLatin1();
}

void AuthexProtocol::resetProtocol() {
  authexInfo("reset Protocol");
  pkgHead_.resetHead();
  disconnect();
  connection_.reset();
  cReplyCode_ = 0;
  replyCodeActionType_ = 0;
  TlvStore::reset();
  haveGetNoticeInfo = false;
  ++resets_;
  servers().resetTryOrder();
}

// Settings.

bool AuthexProtocol::setServerIp(const QString& host, uint16_t port) {
  if (!host.isNull()) return servers().setHostType(RemortServerList::fixed, host, port);
  servers().setWHostType(RemortServerList::none);
  return true;
}

void AuthexProtocol::setSrcAppid(uint32_t srcAppid, uint32_t srcSubAppid, uint32_t dstAppid,
                                 uint32_t dstSubAppid) {
  authexInfo("setSrcAppid: 0x%x dwSrcSubAppid: %d dwDstAppid: 0x%x dwDstSubAppid: %d", srcAppid,
             srcSubAppid, dstAppid, dstSubAppid);
  ErrorLogReport::singleton()->setAppid(dstAppid);
  setDestination(dstAppid, dstSubAppid);
  basicTlvToFill<AuthexTlv_0x147>().dwAppVerID = srcAppid;
  auto& wanted = basicTlvToFill<AuthexTlv_0x100>();
  wanted.dwAppID = dstAppid;
  wanted.dwSubAppID = dstSubAppid;
}

bool AuthexProtocol::setOtherAppidList(const std::vector<uint32_t>& appids, uint32_t bitmap) {
  if (appids.size() > OtherAppids::kMostAppids) return false;
  if (appids.empty() || bitmap == 0) return true;
  auto& others = basicTlvToFill<AuthexTlv_0x116>();
  others.dwGetAppSig = bitmap;
  others.adwAppidList = appids;
  return true;
}

void AuthexProtocol::setPkgHeadUin(uint32_t uin) {
  pkgHead_.dwUin = uin;
  basicTlvToFill<AuthexTlv_0x18>().dwUin = uin;
}

std::optional<MemSig> AuthexProtocol::genTGTGTbyPasswd(const QByteArray& passwordMd5, uint64_t uin,
                                                       uint8_t flag, uint32_t sigSrc, uint64_t mUin,
                                                       const QString& name) const {
  authexInfo("login %llu ddwMUin %llu dwSigSrc %u ", uin, mUin, sigSrc);
  const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const auto wanted = basicTlv<AuthexTlv_0x100>();
  if (!wanted) return std::nullopt;
  const PasswordBlock block{.dwRandom = static_cast<uint32_t>(base::random().next()),
                            .dwDBBufVer = wanted->wDBBufVer,
                            .dwAppID = wanted->dwAppID,
                            .dwAppClientVer = wanted->dwAppClientVer,
                            .ddwUin = name.isNull() ? uin : mUin,
                            .dwServerTime = platform.serverTime(),
                            .dwClientIP = platform.dwClientIP,
                            .cFlag = flag,
                            .passwordMd5 = passwordMd5,
                            .A1_Key = AuthexRandStr(kAuthexKeySize),
                            .cIsGetGuid = platform.deviceGuid.flags().cIsGetGuid,
                            .guid = platform.guid(),
                            .dwSubAppID = wanted->dwSubAppID,
                            .dwSigSrc = sigSrc,
                            .name = name};
  const bool hasOwnSalt = !name.isNull() || sigSrc == PasswordBlock::smsLogin;
  MemSig ticket;
  ticket.sigName = "TGTGT";
  ticket.dwAppid = wanted->dwAppID;
  ticket.sigKey = block.A1_Key;
  ticket.sig = block.seal(PasswordBlock::keyFor(passwordMd5, hasOwnSalt ? mUin : uin));
  authexInfo("Gen A1 len = %d", ticket.sig.size());
  if (ticket.sigKey.isEmpty() || ticket.sig.isEmpty()) return std::nullopt;
  return ticket;
}

// Steps.

AuthexProtocol::StepResult AuthexProtocol::loginWithPasswd(const MemSig& tgtgt,
                                                           const QByteArray& noPicSig,
                                                           uint8_t loginFlag) {
  LoginStep step = spendingPassword(Sub::password, tgtgt, noPicSig);
  step.loginFlag = loginFlag;
  if (loginFlag == LoginStep::kAfterSmsLogin) {
    auto& mark = step.given.add<AuthexTlv_0x185>();
    mark.cVer = mark.cFlag = 1;
  }
  return start(std::move(step));
}

AuthexProtocol::StepResult AuthexProtocol::checkChallenge(uint32_t calculationMs) {
  return start({.subCommand = Sub::checkChallenge, .dwCalUsed = calculationMs});
}

AuthexProtocol::StepResult AuthexProtocol::exchangeSig(const MemSig& tgt) {
  authexInfo("Exchage sig");
  LoginStep step{.subCommand = Sub::exchangeByTgt, .ticketKey = keyOf(tgt)};
  step.given.addBytes(0x10A, tgt.sig);
  return start(std::move(step));
}

AuthexProtocol::StepResult AuthexProtocol::exchangeSigWithNoPicSig(const MemSig& tgtgt,
                                                                   const QByteArray& noPicSig) {
  return start(spendingPassword(Sub::exchangeByA1, tgtgt, noPicSig));
}

AuthexProtocol::StepResult AuthexProtocol::exchangeSigByD2(const MemSig& tgt, const MemSig& d2) {
  LoginStep step{.subCommand = Sub::exchangeByD2, .ticketKey = AuthexMd5HashBuffer(d2.sigKey)};
  step.given.addBytes(0x10A, tgt.sig);
  step.given.addBytes(0x143, d2.sig);
  return start(std::move(step));
}

AuthexProtocol::StepResult AuthexProtocol::quickLogin(const MemSig& tgtgt,
                                                      const QByteArray& noPicSig) {
  authexInfo("quick Login");
  return start(spendingPassword(Sub::quickLogin, tgtgt, noPicSig));
}

AuthexProtocol::StepResult AuthexProtocol::start(LoginStep step) {
  stInfo_ = {};
  if (connectToRemortServer() != sent) {
    authexWarn("Not connect yet");
    return noConnection;
  }
  startTimeMs_ = base::clock().monotonicMs();
  stInfo_.wCmd = kLoginCommand;
  stInfo_.wSubCmd = static_cast<uint16_t>(step.subCommand);
  stInfo_.wTry = retryTimes_;
  stInfo_.dwCalUsed = step.dwCalUsed;

  const auto delegate = protocolDelegate_.lock();
  const auto ecdhBackSig = delegate ? delegate->ecdhBackSig() : std::nullopt;
  const QByteArray frame =
      geneECDHReqPkg(step.body(*this, pkgHead_.dwUin, ecdhBackSig), ecdhBackSig.has_value());
  if (frame.isNull()) return notBuilt;
  A1_Key_.replace(0, step.ticketKey.size(), step.ticketKey);
  if (!step.ticketKey.isNull()) printAppid();
  step_ = std::move(step);
  stInfo_.wSendDataLen = static_cast<uint16_t>(frame.size());
  cReplyCode_ = 0;
  connection_->send(frame);
  return sent;
}

QByteArray AuthexProtocol::geneECDHReqPkg(const QByteArray& body, bool isEcdhBack) {
  const auto keys = AuthexPlatformInfo::shared()->ecdhKeys();
  if (!keys) return {};
  sKey_ = AuthexRandStr(kAuthexKeySize);
  const RequestFrame request{
      .head = pkgHead_,
      .keyType = isEcdhBack ? RequestFrame::loginFallback : RequestFrame::sharedKey,
      .randomKey = sKey_,
      .publicKey = keys->ecdhCliPubKey,
      .body = body};
  const QByteArray frame = request.seal(keys->ecdhShareKey);
  authexInfo("Body pack finished len = %lu", body.size());
  authexInfo("ecdhback flag(172): %d", isEcdhBack);
  authexInfo("Pkg pack finish len = %lu", frame.size());
  return frame;
}

void AuthexProtocol::endStep() {
  step_.reset();
  retryTimes_ = 0;
}

// The connection.

AuthexProtocol::StepResult AuthexProtocol::connectToRemortServer() {
  if (!connection_) connection_ = std::make_shared<FrameConnection>(weak_from_this());
  if (connection_->isConnected()) return sent;
  authexInfo("Try to connect");
  stInfo_.cConn = 1;
  if (retryTimes_ > 0) servers().switchNetworkType();
  const auto server = retryTimes_ > 0 ? servers().getNextRemortHost() : servers().getRemortHost();
  if (!server) return noConnection;

  stInfo_.acHostName = server->host;
  stInfo_.wPort = server->port;
  stInfo_.cNetType = static_cast<uint8_t>(servers().wHostType());
  stInfo_.cNetwork = static_cast<uint8_t>(servers().wNetworkType());
  if (!connection_->connect(*server)) {
    authexInfo("%@ connect to %@:%u failed", kNetworkTag, server->host, server->port);
    return connectRefused;
  }
  authexInfo("%@ connectting %@:%u timeout=%u retry=%d", kNetworkTag, server->host, server->port,
             server->timeout, retryTimes_);
  return sent;
}

void AuthexProtocol::disconnect() {
  endStep();
  if (!connection_) return;
  if (connection_->isConnected()) authexInfo("%@ Protocol disconnect", kNetworkTag);
  connection_->disconnect();
}

void AuthexProtocol::didLoseConnection(const platform::Error& error) {
  // Between two steps nothing is lost: the next one connects anew.
  if (!step_) return authexInfo("%@ Disconnect from Server", kNetworkTag);
  if (!connection_->reached().host.isEmpty()) {
    reportLostServer(error);
    if (error.code == base::PhoneErrno::noNetwork) {
      authexWarn("No connect return");
      return failStep(AuthexProtocolResult::notConnected, wording(kWordingNetNotConnect));
    }
  }
  if (resend()) return;
  authexInfo("PROTOCOL_NETWORK_ERROR  return");
  failStep(AuthexProtocolResult::networkError, wording(kWordingNetErr));
}

void AuthexProtocol::reportLostServer(const platform::Error& error) {
  const LoginEndpoint server = connection_->reached();
  const QString description = QString("%1 %2 %3").arg(error.domain).arg(error.code).arg(error.text);
  authexInfo("%@ PROTOCOL_NETWORK_ERROR  called  error %@ retryTime=%u nowHost=%@ nowPort=%u",
             kNetworkTag, description, retryTimes_, server.host, server.port);
  networkInfoReport(ProcessNetworkInfo::kConnectionLost, description);
  const auto delegate = protocolDelegate_.lock();
  if (!delegate) return;
  delegate->addRetryHost(
      QString("retry%1").arg(retryTimes_),
      {{"hostname", server.host}, {"port", QString::number(server.port)}, {"error", description}});
}

bool AuthexProtocol::resend() {
  if (!step_->resendName()) {
    servers().switchNetworkType();
    return false;
  }
  if (retryTimes_ >= kMostResends) return false;
  ++retryTimes_;
  authexInfo("%@  trying %u times", step_->resendName(), retryTimes_);
  return start(*step_) == sent;
}

void AuthexProtocol::networkInfoReport(int16_t result, const QString& text) {
  stInfo_.dwUsed = static_cast<uint32_t>(base::clock().monotonicMs() - startTimeMs_);
  stInfo_.wRst = result;
  stInfo_.acErrorStr = text.left(kLongestErrorText);
  if (stInfo_.cConn) stInfo_.acHostIp = connection_->reached().host;
  if (const auto delegate = protocolDelegate_.lock()) delegate->networkInfo(stInfo_);
}
