#include "sdk/login/facade/core/LoginRequests.h"

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/facade/core/Challenge.h"
#include "sdk/login/facade/core/LoginTag.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/tickets/CodedTicket.h"
#include "sdk/login/store/tickets/SigType.h"
#include "sdk/login/wire/PasswordBlock.h"

namespace {

constexpr uint32_t kAlwaysWanted = SigType::tgt | SigType::st;
constexpr qsizetype kLongestPassword = 16;
constexpr qsizetype kDigestSize = 16;

bool isDigestFlag(int flag) {
  return flag == AuthexLoginFlag::text || flag == AuthexLoginFlag::digest ||
         flag == AuthexLoginFlag::afterSmsLogin;
}

}  // namespace

LoginRequests::LoginRequests(UserLoginProcess& session)
    : session_(session),
      login_(session.login),
      engine_(session.engine()),
      platform_(*session.context().platform) {}

int LoginRequests::loginWithPasswd(const LoginRequest& request, const QVariant& password,
                                   int loginFlag) {
  platform_.loginUsers.setLastLoginUserAccount(request.account);
  authexTrace("tag: %u, LoginFlag %u", session_.tag(), loginFlag);
  session_.begin(State::password, "login", request);
  login_.record->set("ltype", loginFlag == AuthexLoginFlag::remembered ? "2" : "1");
  login_.record->set("email", request.account);
  login_.request.byAppid = request.appid;
  login_.request.bySubAppid = login_.request.subAppid;
  login_.loginFlag = loginFlag;
  login_.password = loginFlag == AuthexLoginFlag::text
                        ? AuthexMd5HashBuffer(password.toString().left(kLongestPassword).toUtf8())
                        : password.toByteArray();
  if (isDigestFlag(loginFlag) && login_.password.size() < kDigestSize) return AuthexResult::refused;
  return sendPassword();
}

int LoginRequests::sendPassword() {
  const QString& account = login_.request.account;
  const auto uin = platform_.config.uinOfAccount(account);
  if (isPlatNameAccount(account)) {
    authexInfo("%@ is name", account);
    engine_.addBasicTlv(std::make_shared<AuthexTlv_String>(LoginTag::accountName, account));
  }
  address(uin.value_or(0), login_.request.sigBitmap | kAlwaysWanted);
  setSKeyDomain();
  if (!uin && !engine_.basicTlvByTag(LoginTag::nameSalt)) {
    authexInfo("need to get rand salt");
    login_.state = State::nameToUin;
    return send("NAME_TO_UIN", &AuthexProtocol::nameToUin);
  }

  login_.state = State::password;
  if (isDigestFlag(login_.loginFlag)) {
    if (!makePasswordTicket(uin)) return AuthexResult::refused;
  } else {
    authexInfo("Login with pwd SIG");
    const QByteArray stored = platform_.config.pwdSigUser(uin.value_or(0));
    if (!loadPasswordTicket(stored.isEmpty() ? login_.password : stored, uin.value_or(0))) {
      return AuthexResult::badCredential;
    }
  }
  if (uin) {
    setLocalDA1(*uin);
    setTGTQR(*uin);
  }
  return send("LOGIN_WITH_PASSWD", [&login = login_](AuthexProtocol& engine) {
    return engine.loginWithPasswd(login.tgtgt, login.noPicSig,
                                  static_cast<uint8_t>(login.loginFlag));
  });
}

bool LoginRequests::makePasswordTicket(std::optional<uint32_t> uin) {
  const bool isAfterSms = login_.loginFlag == AuthexLoginFlag::afterSmsLogin;
  uint64_t salt = platform_.pending.ddwSmsVerifyLoginMUin;
  if (!uin && !isAfterSms && !Fields::read(engine_.basicBytes(LoginTag::nameSalt), salt))
    return false;
  const auto ticket =
      engine_.genTGTGTbyPasswd(login_.password.left(kDigestSize), uin.value_or(0), 1,
                               isAfterSms ? PasswordBlock::smsLogin : PasswordBlock::typed, salt,
                               uin ? QString() : login_.request.account);
  if (ticket) login_.tgtgt = *ticket;
  return ticket.has_value();
}

bool LoginRequests::loadPasswordTicket(const QByteArray& pwdSig, uint32_t uin) {
  const auto ticket = platform_.decodeUserPwdSigData(pwdSig, uin);
  if (!ticket) {
    authexError("decode ERROR");
    return false;
  }
  login_.tgtgt = *ticket;
  login_.noPicSig = platform_.config.noPicSigUser(uin);
  return true;
}

int LoginRequests::loginByExchangeSig(const LoginRequest& request) {
  authexInfo("tagexchange userAccount: %@ byAppid:0x%x forAppid:0x%x sigBitmap: 0x%x",
             request.account, request.byAppid, request.appid, request.sigBitmap);
  session_.begin(State::exchange, "exchg", request);
  const auto uin = platform_.config.uinOfAccount(request.account);
  if (!uin) {
    authexError("uinStr NULL, can not proceed.");
    return AuthexResult::refused;
  }
  const MemUserAppidSig user = platform_.tickets.user(*uin).value_or(MemUserAppidSig());
  uint32_t& byAppid = login_.request.byAppid;
  if (byAppid == 0) {
    const bool hasOwn = user.sigByAppid(request.appid, "TGT").has_value();
    byAppid = hasOwn ? request.appid : user.userSigList.topPriorityAppid();
  }
  const auto tgt = user.sigByAppid(byAppid, "TGT");
  const bool byPassword = !platform_.config.noPicSigUser(*uin).isEmpty() &&
                          loadPasswordTicket(platform_.config.pwdSigUser(*uin), *uin);
  if (!byPassword && !tgt) return AuthexResult::refused;
  if (byPassword) byAppid = login_.tgtgt.dwAppid;

  address(*uin, request.sigBitmap | kAlwaysWanted);
  setSKeyDomain();
  setLocalDA1(*uin);
  if (!byPassword) {
    authexTrace("find TGT and use it for exchange");
    return send("EXCHANGE_SIG", [tgt](AuthexProtocol& engine) { return engine.exchangeSig(*tgt); });
  }
  authexInfo("find TGTGT and NoPicSig and use them for exchange, appid = %d", byAppid);
  return send("EXCHANGE_SIG_A1", [&login = login_](AuthexProtocol& engine) {
    return engine.exchangeSigWithNoPicSig(login.tgtgt, login.noPicSig);
  });
}

int LoginRequests::loginByJumpBuffer(const QByteArray& buffer, LoginRequest request) {
  const auto plain = platform_.keys.tryDecrypt(buffer, platform_.guid());
  const auto ticket = plain ? CodedTicket::decode(*plain) : std::nullopt;
  if (!ticket) {
    authexError("decode JumpLoginBuff error");
    return AuthexResult::badCredential;
  }
  platform_.tickets.change(ticket->uin,
                           [&](MemUserAppidSig& user) { user.userSigList.setMemSig(ticket->sig); });
  if (isPlatNameAccount(request.account)) {
    platform_.config.setNameToConfig(request.account, ticket->uin);
  }
  request.byAppid = ticket->sig.dwAppid;
  return loginByExchangeSig(request);
}

int LoginRequests::loginByD2(const MemSig& tgt, const MemSig& d2, const LoginRequest& request) {
  session_.begin(State::exchangeD2, "exchgD2", request);
  if (tgt.sig.isEmpty() || d2.sig.isEmpty() || isPlatNameAccount(request.account)) {
    return AuthexResult::refused;
  }
  login_.request.byAppid = tgt.dwAppid;
  address(request.account.toUInt(), request.sigBitmap | kAlwaysWanted);
  setSKeyDomain();
  return send("EXCHANGE_SIG_D2",
              [tgt, d2](AuthexProtocol& engine) { return engine.exchangeSigByD2(tgt, d2); });
}

int LoginRequests::quickLoginStart(const LoginRequest& request, const AuthexTlv_0x148& requester) {
  authexInfo(
      "quickLoginStart userAccount: %@ byAppid: 0x%x bySubAppid: %d forAppid: 0x%x forSubAppid: %d",
      request.account, request.byAppid, request.bySubAppid, request.appid, request.subAppid);
  session_.begin(State::quickLogin, "quickLogin", request);
  const auto uin = platform_.config.uinOfAccount(request.account);
  if (!uin) return AuthexResult::refused;
  if (!loadPasswordTicket(platform_.config.pwdSigUser(*uin), *uin)) {
    return AuthexResult::badCredential;
  }
  engine_.basicTlvToFill<AuthexTlv_0x148>() = requester;
  engine_.basicTlvToFill<AuthexTlv_0x153>();
  address(*uin, SigType::tgt);
  setLocalDA1(*uin);
  return send("QUICK_LOGIN", [&login = login_](AuthexProtocol& engine) {
    return engine.quickLogin(login.tgtgt, login.noPicSig);
  });
}

int LoginRequests::checkSmsVerifyLoginAccount(const LoginRequest& request) {
  session_.begin(State::smsAccount, "smsverifylogin", request);
  auto& application = engine_.basicTlvToFill<AuthexTlv_0x100>();
  application.dwGetSig = kAlwaysWanted;
  application.dwAppID = request.appid;
  engine_.addBasicTlv(std::make_shared<AuthexTlv_String>(LoginTag::accountName, request.account));
  return send("SMS_VERIRY_LOGIN_CHECK_ACCOUNT", &AuthexProtocol::checkSmsVerifyLoginAccount);
}

int LoginRequests::refreshPictureData() {
  return send("REFRESH_PIC", &AuthexProtocol::refreshPic);
}

int LoginRequests::checkPictureAndLogin(const QString& code) {
  const auto picture = engine_.basicTlv<AuthexTlv_0x105>();
  auto& answer = engine_.basicTlvToFill<AuthexTlv_0x2>();
  answer.wPicSigVer = 2;
  answer.sCode = code;
  answer.acEncryptKey = picture ? picture->acSig : QByteArray();
  // The ticket of an earlier web page would be sent in place of the code.
  engine_.removeBasicTlv(LoginTag::webTicket);
  return send("CHECH_PIC", &AuthexProtocol::checkPic);
}

int LoginRequests::checkWebVerifyAndLogin(const QByteArray& ticket) {
  engine_.addBasicBytes(LoginTag::webTicket, ticket);
  return send("CHECH_PIC", &AuthexProtocol::checkPic);
}

int LoginRequests::refreshSmsCode(uint32_t smsAppid, uint8_t mobileType) {
  engine_.basicTlvToFill<AuthexTlv_0x17a>().dwSmsAppId = smsAppid;
  engine_.basicTlvToFill<AuthexTlv_0x197>().ucMobileType = mobileType;
  return send("REFRESH_SMS", &AuthexProtocol::refreshSmsCode);
}

int LoginRequests::checkSmsCodeAndLogin(const QString& code, uint8_t verifyType) {
  engine_.basicTlvToFill<AuthexTlv_0x17c>().sSmsCode = code;
  engine_.basicTlvToFill<AuthexTlv_0x198>().ucVerifyType = verifyType;
  authexInfo("negotiateSecGUID ret:%d", setSecGUID());
  return send("CHECK_SMS", &AuthexProtocol::checkSmsCode);
}

int LoginRequests::refreshSmsVerifyLoginCode() {
  if (!session_.isSmsLogin()) return AuthexResult::wrongState;
  authexWarn("__refreshSmsVerifyLoginCode: %@", login_.request.account);
  login_.state = State::smsRefresh;
  return send("SMS_VERIRY_LOGIN_REFRESH_CODE", &AuthexProtocol::refreshSmsVerifyLoginCode);
}

int LoginRequests::checkSmsVerifyLoginCode(const QString& code) {
  if (!session_.isSmsLogin()) return AuthexResult::wrongState;
  const QByteArray secret = AuthexRandStr(kDigestSize);
  if (secret.isEmpty()) return AuthexResult::refused;
  login_.state = State::smsCode;
  auto& answer = engine_.basicTlvToFill<AuthexTlv_0x127>();
  answer.msgCode = code;
  if (const auto question = engine_.basicTlv<AuthexTlv_0x126>()) {
    answer.wVer = question->wVer;
    answer.randData = question->randData;
  }

  // The server learns the key of a password that only the next request will use.
  auto& pending = platform_.pending;
  pending.cSmsVerifyLoginFlag = 1;
  pending.SmsVerifyLoginPhone = login_.request.account;
  pending.mVerifyLoginPassWordMd5 = AuthexMd5HashBuffer(secret);
  engine_.basicTlvToFill<AuthexTlv_0x184>().sMS2 =
      PasswordBlock::keyFor(pending.mVerifyLoginPassWordMd5, pending.ddwSmsVerifyLoginMUin);
  authexInfo("MUIN: %llu, tag: %d", pending.ddwSmsVerifyLoginMUin, session_.tag());
  return send("SMS_VERIRY_LOGIN_CHECK_CODE", &AuthexProtocol::checkSmsVerifyLoginCode);
}

int LoginRequests::answerChallenge() {
  authexInfo("caculateChallenge enter");
  const int64_t startMs = base::clock().monotonicMs();
  const auto asked = engine_.basicTlv<AuthexTlv_0x122>();
  const auto solution =
      asked ? solveChallenge(asked->G, asked->N, asked->Y, asked->S) : std::nullopt;
  if (!solution) return AuthexResult::internalError;

  auto& answer = engine_.basicTlvToFill<AuthexTlv_0x123>();
  answer.G = asked->G;
  answer.N = asked->N;
  answer.Y = asked->Y;
  answer.X = *solution;
  answer.dwCalTime = static_cast<uint32_t>(base::clock().monotonicMs() - startMs);
  authexInfo("costtime = %u", answer.dwCalTime);
  return send("CHECK_ChALLENGE", [used = answer.dwCalTime](AuthexProtocol& engine) {
    return engine.checkChallenge(used);
  });
}

int LoginRequests::negotiateSecGUID() {
  if (!setSecGUID()) return AuthexResult::refused;
  return send("NEGOTIATE_SEC_GUID", &AuthexProtocol::negotiateSecGUID);
}

void LoginRequests::address(uint32_t uin, uint32_t sigBitmap) {
  const LoginRequest& request = login_.request;
  login_.record->set("uin", QString::number(uin));
  login_.record->set("app", authexFormat("0x%x", {request.appid}));
  login_.record->set("subapp", authexFormat("0x%x", {request.subAppid}));

  engine_.setPkgHeadUin(uin);
  engine_.setSrcAppid(request.byAppid, request.bySubAppid, request.appid, request.subAppid);
  const auto others = request.otherAppids.mid(0, OtherAppids::kMostAppids);
  engine_.setOtherAppidList({others.begin(), others.end()}, SigType::otherSt);
  engine_.basicTlvToFill<AuthexTlv_0x100>().dwGetSig = sigBitmap;
  authexInfo("get sig bitmap=0x%x", sigBitmap);
  if (request.appid == kMessengerAppid && !engine_.basicTlv<AuthexTlv_0x166>()) {
    engine_.basicTlvToFill<AuthexTlv_0x166>().cImgType = 1;
  }
}

void LoginRequests::setSKeyDomain() {
  const auto domains = platform_.domains.domainDict();
  if (domains.isEmpty()) return authexInfo("No domain, jump out 0x511");
  auto& wanted = engine_.basicTlvToFill<AuthexTlv_0x511>().domainDict;
  for (const auto& [domain, flags] : domains.asKeyValueRange()) {
    wanted.insert(domain, static_cast<uint8_t>(flags));
  }
  engine_.basicTlvToFill<AuthexTlv_0x100>().dwGetSig |= SigType::domainKeys;
}

void LoginRequests::setLocalDA1(uint32_t uin) {
  const QByteArray proof =
      platform_.generateSecGUID_DA1(uin, login_.request.appid, login_.request.subAppid);
  if (proof.isEmpty()) return authexInfo("No DA1 in local, jump out 0x400");
  authexInfo("add DA1: %lu", proof.size());
  engine_.addBasicBytes(LoginTag::deviceProof, proof);
}

void LoginRequests::setTGTQR(uint32_t uin) {
  const uint32_t appid = login_.request.appid;
  const auto ticket = platform_.tickets.sigByAppid(uin, appid, "TGTQR");
  if (!ticket) return;
  engine_.addBasicBytes(LoginTag::qrTicket, ticket->sig);
  platform_.tickets.change(
      uin, [&](MemUserAppidSig& user) { user.userSigList.removeMemSigByAppid(appid, "TGTQR"); });
}

bool LoginRequests::setSecGUID() {
  const auto received = [&](uint16_t tag) {
    const TlvStore::ByAppid records = engine_.sigTlvDictByTag(tag);
    return records.empty() ? QByteArray() : buffOf(records.begin()->second);
  };
  const QByteArray salt = received(LoginTag::secGuidSalt);
  const QByteArray seed = received(LoginTag::secGuidSeed);
  if (salt.isEmpty() || seed.isEmpty()) {
    authexWarn("SecGUID not complete, RandSeed:%lu, Salt:%lu", seed.size(), salt.size());
    return false;
  }
  login_.secGuid = platform_.generateSecGUID_SecG(salt, seed);
  engine_.addBasicBytes(LoginTag::secGuidKey, login_.secGuid->secG);
  return true;
}

int LoginRequests::send(const char* name, UserLoginProcess::Step step) {
  if (const int32_t language = platform_.lang; language != 0) {
    engine_.basicTlvToFill<AuthexTlv_0x8>().dwLocaleID = static_cast<uint32_t>(language);
  }
  return session_.send(name, std::move(step));
}
