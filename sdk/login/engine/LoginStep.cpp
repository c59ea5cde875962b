#include "sdk/login/engine/LoginStep.h"

#include <map>

#include "sdk/login/engine/AuthexTransport.h"
#include "sdk/login/engine/DeviceTlvs.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/tickets/SigType.h"

namespace {

using Sub = LoginSubCommand;

/// A place in a request.
struct Slot {
  enum Source { store, given, device };
  Slot(uint16_t tag, Source source = store, bool isOptional = false, uint16_t otherwise = 0)
      : tag(tag), source(source), isOptional(isOptional), otherwise(otherwise) {}
  uint16_t tag;
  Source source;
  bool isOptional;
  uint16_t otherwise;
};
using Layout = std::vector<Slot>;

Slot opt(uint16_t tag) {
  return {tag, Slot::store, true};
}
Slot either(uint16_t preferred, uint16_t otherwise) {
  return {preferred, Slot::store, false, otherwise};
}
/// One of the step's arguments, if it has that one.
Slot arg(uint16_t tag) {
  return {tag, Slot::given, true};
}
/// Made now, if there is anything to say.
Slot made(uint16_t tag) {
  return {tag, Slot::device, true};
}

constexpr uint16_t kContextTag = 0x104;
constexpr uint16_t kKsidTag = 0x108;
constexpr uint16_t kInnerBlockTag = 0x144;

const std::map<Sub, Layout>& layouts() {
  // clang-format off
  static const std::map<Sub, Layout> all = {
      // Behind its opening, which depends on what came before.
      {Sub::password, {opt(0x166), opt(0x112), 0x142, opt(0x511), made(0x16E), opt(0x147),
                       made(0x172), opt(0x318), 0x144, made(0x145), 0x18, arg(0x185), made(0x141),
                       made(0x202), arg(0x106), arg(0x16A), opt(0x8), opt(0x177), opt(0x400),
                       made(0x187), made(0x190), made(0x191), made(0x201)}},
      {Sub::checkPic, {0x104, either(0x193, 0x2), opt(0x8), 0x116}},
      {Sub::refreshPic, {0x104, opt(0x8), 0x116}},
      {Sub::checkChallenge, {0x104, 0x123, opt(0x8)}},
      {Sub::checkSmsCode, {0x104, 0x174, 0x17C, opt(0x8), 0x116, opt(0x198), opt(0x401)}},
      {Sub::refreshSmsCode, {0x104, 0x17A, 0x174, opt(0x8), 0x116, opt(0x197)}},
      {Sub::checkSmsLoginAccount, {0x100, opt(0x112), opt(0x8), 0x116, 0x142, made(0x145)}},
      {Sub::checkSmsLoginCode, {opt(0x104), 0x127, 0x184, opt(0x8), 0x116, 0x142}},
      {Sub::refreshSmsLoginCode, {0x104, opt(0x8), 0x116}},
      {Sub::negotiateSecGuid, {0x104, opt(0x8), 0x116, 0x401}},
      {Sub::nameToUin, {made(0x108), 0x100, 0x107, 0x116, 0x112, made(0x128), opt(0x8),
                        made(0x191)}},
      {Sub::exchangeByTgt, {made(0x108), opt(0x166), 0x100, 0x142, opt(0x511), made(0x16E),
                            opt(0x147), made(0x172), 0x144, made(0x145), 0x116, 0x18, made(0x141),
                            made(0x202), arg(0x10A), opt(0x8), opt(0x177), made(0x201)}},
      {Sub::exchangeByA1, {made(0x108), opt(0x166), 0x100, 0x142, opt(0x511), made(0x16E),
                           opt(0x147), made(0x172), 0x144, 0x107, made(0x145), 0x116, 0x18,
                           made(0x141), made(0x202), arg(0x106), arg(0x16A), opt(0x8), opt(0x177),
                           opt(0x400), made(0x187), made(0x190), made(0x201)}},
      {Sub::exchangeByD2, {made(0x108), 0x100, arg(0x10A), arg(0x143), 0x116, 0x142, opt(0x166),
                           opt(0x511), made(0x16E), opt(0x147), made(0x172), 0x144, opt(0x8),
                           opt(0x177), made(0x202)}},
      {Sub::quickLogin, {arg(0x106), made(0x16E), opt(0x147), made(0x172), 0x144, 0x100,
                         made(0x108), 0x116, opt(0x166), opt(0x112), 0x142, made(0x145), 0x18,
                         made(0x141), made(0x202), arg(0x16A), opt(0x8), opt(0x400), made(0x187),
                         made(0x190)}},
  };
  // clang-format on
  return all;
}

/// Fills the places of one request.
class Builder {
 public:
  Builder(const LoginStep& step, TlvStore& store, uint32_t uin,
          const std::optional<QByteArray>& ecdhBackSig)
      : step_(step), store_(store), uin_(uin), ecdhBackSig_(ecdhBackSig) {}

  /// False when a record is missing.
  bool fill(TlvList& list, const Layout& layout) {
    for (const Slot& slot : layout) {
      const AuthexTlvPtr record = recordFor(slot);
      if (!record && !slot.isOptional) {
        authexError("Can not find 0x%x", slot.tag);
        return false;
      }
      list.add(record);
    }
    return true;
  }

  Layout passwordOpening() const {
    if (!store_.basicTlvByTag(kContextTag)) {
      authexInfo("Can not find 0x104, first req");
      return {made(kKsidTag), 0x100, 0x107, 0x116};
    }
    if (step_.loginFlag == LoginStep::kAfterSmsLogin) return {kContextTag, 0x100, 0x107, 0x116};
    return {kContextTag};
  }

  /// The block of a login's first step serves all its later ones.
  bool genEncryptBody_0x144() {
    if (store_.basicTlvByTag(kInnerBlockTag)) return true;
    const Layout layout = step_.subCommand == Sub::quickLogin
                              ? Layout{made(0x128), made(0x124), 0x148, 0x153, opt(0x511)}
                              : Layout{made(0x128), made(0x124), opt(0x511)};
    TlvList block;
    const QByteArray plain = fill(block, layout) ? Fields::write(block) : QByteArray();
    const QByteArray cipher = AuthexUlvoEncrypt(plain, step_.ticketKey);
    if (plain.isNull() || cipher.isEmpty()) return false;
    authexInfo("Tlv 0x144 encrypt body len = %d", cipher.size());
    store_.addBasicBytes(kInnerBlockTag, cipher);
    return true;
  }

 private:
  AuthexTlvPtr recordFor(const Slot& slot) {
    if (slot.source == Slot::given) return step_.given.find(slot.tag);
    if (slot.source == Slot::device) {
      const AuthexTlvPtr record = make(slot.tag);
      store_.addBasicTlv(record);
      return record;
    }
    const AuthexTlvPtr record = store_.basicTlvByTag(slot.tag);
    return record || !slot.otherwise ? record : store_.basicTlvByTag(slot.otherwise);
  }

  AuthexTlvPtr make(uint16_t tag) const {
    if (tag == kKsidTag) {
      const bool byName = step_.subCommand == Sub::nameToUin;
      return ksidTlv(byName ? store_.accountText() : QString::number(uin_));
    }
    if (tag == kEcdhBackTag) {
      return ecdhBackSig_ ? std::make_shared<AuthexTlv_Buff>(tag, *ecdhBackSig_) : nullptr;
    }
    const auto wanted = store_.basicTlv<AuthexTlv_0x100>();
    const bool wantsPayToken = wanted && (wanted->dwGetSig & SigType::payToken);
    return tag != AuthexTlv_0x201::kTag || wantsPayToken ? deviceTlv(tag) : nullptr;
  }

  const LoginStep& step_;
  TlvStore& store_;
  const uint32_t uin_;
  const std::optional<QByteArray>& ecdhBackSig_;
};

}  // namespace

const char* LoginStep::resendName() const {
  static const std::map<Sub, const char*> names = {
      {Sub::password, "LOGIN_WITH_PASSWD"},   {Sub::nameToUin, "NAME_TO_UIN"},
      {Sub::exchangeByTgt, "EXCHANGE_SIG"},   {Sub::exchangeByA1, "EXCHANGE_SIG_A1"},
      {Sub::exchangeByD2, "EXCHANGE_SIG_D2"},
  };
  const auto found = names.find(subCommand);
  return found == names.end() ? nullptr : found->second;
}

bool LoginStep::spendsPasswordTicket() const {
  return subCommand == Sub::password || subCommand == Sub::exchangeByA1;
}

QByteArray LoginStep::body(TlvStore& store, uint32_t uin,
                           const std::optional<QByteArray>& ecdhBackSig) const {
  Builder builder(*this, store, uin, ecdhBackSig);
  LoginRequestBody request{static_cast<uint16_t>(subCommand), TlvList()};
  if (!ticketKey.isNull() && !builder.genEncryptBody_0x144()) return {};
  if (subCommand == Sub::password && !builder.fill(request.tlvs, builder.passwordOpening())) {
    return {};
  }
  if (!builder.fill(request.tlvs, layouts().at(subCommand))) return {};
  authexInfo("total tlv num = %d", request.tlvs.size());
  return Fields::write(request);
}
