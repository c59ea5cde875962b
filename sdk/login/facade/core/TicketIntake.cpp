#include "sdk/login/facade/core/TicketIntake.h"

#include "sdk/login/facade/core/LoginTag.h"
#include "sdk/login/store/SharedAccountList.h"
#include "sdk/login/store/log/ErrorLogReport.h"
#include "sdk/login/store/tickets/SigType.h"

namespace {

/// A type whose ticket comes as plain bytes under its own tag, and the tag of its key.
struct TypedTicket {
  uint32_t type;
  uint16_t keyTag = 0;
};

constexpr TypedTicket kTypedTickets[] = {
    {SigType::a4},        {SigType::a8},        {SigType::stWeb},        {SigType::tgt, 0x10D},
    {SigType::a5},        {SigType::st, 0x10E}, {SigType::miniA2},       {SigType::lsKey},
    {SigType::sKey},      {SigType::sig64},     {SigType::stNew, 0x134}, {SigType::vKey},
    {SigType::d2, 0x305}, {SigType::sid},       {SigType::aqSig},        {SigType::da2},
    {SigType::qrPushSig},
};

/// Calls take(appid, record) for each record of the class among the tickets.
template <class Record>
void forEach(const TlvStore& store, const auto& take) {
  for (const auto& [appid, record] : store.sigTlvDictByTag(Record::kTag)) {
    if (const auto typed = std::dynamic_pointer_cast<Record>(record)) take(appid, *typed);
  }
}

}  // namespace

TicketIntake::TicketIntake(UserLoginProcess& session)
    : login_(session.login),
      engine_(session.engine()),
      platform_(*session.context().platform),
      uin_(engine_.pkgHeadUin()),
      now_(static_cast<uint32_t>(base::clock().wallSeconds())) {}

QList<MemSig> TicketIntake::takeAll() {
  authexInfo("userLoginProcess headUin=%u", uin_);
  AuthexUserInfo info;
  platform_.tickets.change(uin_, [&](MemUserAppidSig& user) {
    takeUserInfo(user.userInfo);
    takeTypedTickets(user.userSigList);
    takeOtherAppids(user.userSigList);
    takeOpenTickets(user.userSigList);
    takeWebKeys(user.userSigList);
    info = user.userInfo;
  });
  platform_.tickets.writeSigDataTofile();
  takePasswordTicket();
  takeDeviceValues();
  takeAccountSettings(info);
  platform_.tickets.writeExtensionShareSig();
  return reported_;
}

void TicketIntake::takeUserInfo(AuthexUserInfo& user) const {
  const auto main = engine_.basicTlv<AuthexTlv_0x118>();
  user.sUserMainAccount = main && !main->sName.isEmpty() ? main->sName : QString::number(uin_);
  if (const auto person = engine_.basicTlv<AuthexTlv_0x11a>()) {
    user.cAge = person->cAge;
    user.wFaceId = person->wFaceId;
    user.sNickName = person->sNickName;
    user.cGender = person->cGender;
  }
  if (const auto face = engine_.basicTlv<AuthexTlv_0x167>()) user.sFaceUrl = face->sImgUrl;
}

void TicketIntake::takeTypedTickets(MemAppidSigManager& sigs) {
  for (const auto& [type, keyTag] : kTypedTickets) {
    const QString name = sigTypeToName(type);
    // A ticket may come without its key and a key without its ticket: the other half stays.
    const auto update = [&](uint32_t appid, QByteArray MemSig::*half, const AuthexTlvPtr& record) {
      MemSig sig = sigs.memSigByAppid(appid, name).value_or(ticket(name, appid, {}));
      sig.*half = buffOf(record);
      sig.dwSigTime = now_;
      sigs.setMemSig(sig);
      return sig;
    };
    for (const auto& [appid, record] : engine_.sigTlvDictByTag(keyTag)) {
      update(appid, &MemSig::sigKey, record);
    }
    bool isReported = false;
    for (const auto& [appid, record] : engine_.sigTlvDictByTag(sigTypeToTlvT(type))) {
      const MemSig sig = update(appid, &MemSig::sig, record);
      if (!std::exchange(isReported, true)) reported_ << sig;
      if (type == SigType::sKey) sigs.setSig(sig, kSKeyEntry);
      if (const auto life = engine_.basicTlv<AuthexTlv_0x11f>(); life && type == SigType::tgt) {
        sigs.setMemPriority(life->dwPriority, life->dwExchangeTime, appid);
      }
    }
  }
}

void TicketIntake::takeOtherAppids(MemAppidSigManager& sigs) {
  forEach<AuthexTlv_0x11d>(engine_, [&](uint32_t, const AuthexTlv_0x11d& record) {
    MemSig sig;
    sig.sigName = sigTypeToName(SigType::otherSt);
    sig.dwAppid = record.dwAppid;
    sig.sig = record.acSig;
    sig.sigKey = record.acSigKey;
    sigs.setMemSig(sig);
    reported_ << sig;
  });
}

void TicketIntake::takeOpenTickets(MemAppidSigManager& sigs) {
  const auto take = [&]<class Record>(uint32_t type, QByteArray Record::*key, auto value) {
    forEach<Record>(engine_, [&](uint32_t appid, const Record& record) {
      MemSig sig = ticket(sigTypeToName(type), appid, record.*value);
      sig.sigKey = record.*key;
      sig.dwSigTime = 0;
      sigs.setOpenSig_v2(sig);
      reported_ << sig;
    });
  };
  take(SigType::openKey, &AuthexTlv_0x125::openId, &AuthexTlv_0x125::acSigBuff);
  take(SigType::accessToken, &AuthexTlv_0x132::openId, &AuthexTlv_0x132::accessToken);
  take(SigType::payToken, &AuthexTlv_0x199::openId, &AuthexTlv_0x199::payToken);
  take(SigType::pfKey, &AuthexTlv_0x200::PF, &AuthexTlv_0x200::PFKey);
}

void TicketIntake::takeWebKeys(MemAppidSigManager& sigs) const {
  for (const auto& [appid, record] : engine_.sigTlvDictByTag(LoginTag::superSKey)) {
    sigs.setSig(ticket("SUPER_SKEY", appid, buffOf(record)), kSKeyEntry);
  }
  forEach<AuthexTlv_0x512>(engine_, [&](uint32_t appid, const AuthexTlv_0x512& record) {
    for (const auto& [domain, key] : record.pskeyDict.asKeyValueRange()) {
      sigs.setSig(ticket(domain, appid, key), kSKeyEntry);
    }
    for (const auto& [domain, token] : record.pt4tokenDict.asKeyValueRange()) {
      sigs.setSig(ticket(domain, appid, token), kPt4TokenEntry);
    }
  });
}

void TicketIntake::takePasswordTicket() {
  if (single(LoginTag::passwordTicket).isEmpty()) return;
  MemSig tgtgt = login_.tgtgt;
  tgtgt.sigName = "TGTGT";
  tgtgt.dwAppid = login_.request.byAppid;
  tgtgt.sig = single(LoginTag::passwordTicket);
  if (const QByteArray key = single(LoginTag::passwordTicketKey); !key.isEmpty())
    tgtgt.sigKey = key;
  const QByteArray noPic =
      single(LoginTag::noPicSig).isEmpty() ? login_.noPicSig : single(LoginTag::noPicSig);
  if (!tgtgt.sigKey.isEmpty() && !platform_.savePwdSig(uin_, tgtgt, noPic).isNull()) {
    authexInfo("Save password to config ok");
  } else {
    authexError("Save password error");
  }
}

void TicketIntake::takeDeviceValues() {
  if (const QByteArray id = engine_.basicBytes(LoginTag::ksid); !id.isEmpty()) {
    authexInfo("Add Ksid to keychain,  %lu", id.size());
    platform_.keys.setKsidToKeyChain(id);
  }
  if (const QByteArray sig = single(LoginTag::deviceTicket); !sig.isEmpty()) {
    platform_.pending.deviceSig = ticket("DEV", login_.request.appid, sig);
  }
  const QByteArray seed = single(LoginTag::secGuidSeed);
  if (login_.secGuid) {
    login_.secGuid->randSeed = seed;
    platform_.config.setSaveSecGUIDInfoToConfig(*login_.secGuid, uin_);
  } else if (!seed.isEmpty()) {
    platform_.config.setSaveRandSeedToConfig(seed, uin_);
  }
}

void TicketIntake::takeAccountSettings(const AuthexUserInfo& user) {
  AuthexConfig& config = platform_.config;
  const QString number = QString::number(uin_);
  takeAccountNumber();
  if (user.sUserMainAccount != number) config.setNameToConfig(user.sUserMainAccount, uin_);
  if (const auto password = engine_.basicTlv<AuthexTlv_0x186>()) {
    config.setNoPwdFlagToConfig(password->cFlag, number);
  }
  if (login_.state == UserLoginProcess::State::password) {
    const LoginDevice& device = platform_.device;
    config.resetLastLoginInfo(device.authexIosSdkVer, device.appBundleShortVersionString);
  }
  platform_.loginUsers.setLastLoginUserAccount(number);
  if (login_.request.appid == kMessengerAppid &&
      !SharedAccountList(platform_.guid(), platform_.keys).insert(user)) {
    authexError("insert err");
  }
}

void TicketIntake::takeAccountNumber() {
  const auto found = engine_.basicTlv<AuthexTlv_0x113>();
  if (!found) return;
  platform_.config.setNameToConfig(engine_.accountText(), found->dwUin);
  ErrorLogReport::singleton()->setUserAccount(QString::number(found->dwUin));
  authexTrace("0x113 save name account %@ %u", engine_.accountText(), found->dwUin);
}

void TicketIntake::takeFailureTicket() {
  for (const auto& [appid, record] : engine_.sigTlvDictByTag(sigTypeToTlvT(SigType::lhgqSig))) {
    const MemSig sig = ticket(sigTypeToName(SigType::lhgqSig), appid, buffOf(record));
    platform_.tickets.change(uin_, [&](MemUserAppidSig& user) { user.userSigList.setMemSig(sig); });
  }
}

MemSig TicketIntake::ticket(const QString& name, uint32_t appid, const QByteArray& sig) const {
  MemSig made;
  made.sigName = made.sigDesc = name;
  made.dwAppid = appid;
  made.sig = sig;
  made.dwSigTime = now_;
  return made;
}

QByteArray TicketIntake::single(uint16_t tag) const {
  const TlvStore::ByAppid records = engine_.sigTlvDictByTag(tag);
  return records.empty() ? QByteArray() : buffOf(records.begin()->second);
}
