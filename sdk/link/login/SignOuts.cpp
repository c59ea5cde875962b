#include "sdk/link/login/SignOuts.h"

#include <functional>
#include <map>
#include <string>

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace qel {
namespace {

constexpr const char* kKeychainItem = "QelSignOuts";
constexpr size_t kRoom = 64 << 10;
constexpr base::Millis kPause = std::chrono::minutes(1);
constexpr base::Millis kLongestPause = std::chrono::hours(12);
/// The server's disk is full.
constexpr int kNotKept = 1002;

/// From a ticket to its key. With both one gets into the account until the ticket expires, as with
/// what is stored of a login; from then on they only end it.
using Tickets = std::map<std::string, std::string>;

struct KeptTickets {
  Tickets tickets;

  static constexpr auto fields() {
    return base::fieldList(qelkel::optional(0, &KeptTickets::tickets));
  }
};

KeptTickets kept(const QelContext& context) {
  std::map<std::string, std::string> item = {{kKeychainItem, ""}};
  const auto& phone = context.dataSource->localSystem;
  if (phone) phone->get(item);
  KeptTickets all;
  return UnpackGask(item[kKeychainItem], all) == Gask::Ok ? all : KeptTickets();
}

void change(const QelContext& context, const std::function<void(Tickets&)>& edit) {
  KeptTickets all = kept(context);
  edit(all.tickets);
  std::string bytes;
  const auto& phone = context.dataSource->localSystem;
  const bool isKept = PackGask(all, bytes, kRoom) == Gask::Ok && phone &&
                      phone->save({{kKeychainItem, bytes}}) == 0;
  if (!isKept) qelError()("the keychain does not keep the sign-outs");
}

/// Ends a login of which only the ticket is left.
class LateLogoff final
    : public QelReportingRequest<QelLogoutCallback, &QelLogoutCallback::didLogoutFail,
                                 QelIsAwaited::no> {
 public:
  LateLogoff(QelContext& context, const std::string& ticket, const std::string& key)
      : QelReportingRequest(context.requestManager->generateSeqNo(), &context) {
    command = QelCommandNames().logoffCommand;
    encryptType = QelEncryptTypeB2;
    forceRetryCount = 2;  // to end a login twice does no harm
    useOwnTicket(ticket, key);
    packer->keepIdentifier();
    // Nothing of whoever is signed in now.
    packer->presetToken.Type = -1;
    wid = 0;
    uid.clear();
  }

  bool outlivesLogin() const override { return true; }

 private:
  void onReceiveData(Response* response, const QelDataPtr&) override {
    errorInfo.qelCode = response->QelCode;
    response->QelCode == 0 ? reportSuccess() : fail(0);
  }
  void tellSuccess(QelLogoutCallback& receiver) override { receiver.didLogoutSuccess(); }
};

/// One sign-out on its way.
class SignOut final : public QelLogoutCallback, public std::enable_shared_from_this<SignOut> {
 public:
  SignOut(QelContext& context, std::string ticket, std::string key)
      : context_(context), ticket_(std::move(ticket)), key_(std::move(key)) {}

  void send(const std::shared_ptr<QelRequest>& logoff) {
    listener_ = std::dynamic_pointer_cast<QelLogoutCallback>(logoff->callback);
    uid_ = logoff->uid;
    logoff->callback = shared_from_this();
    context_.requestManager->send(logoff);
  }
  void sendAgain() { send(std::make_shared<LateLogoff>(context_, ticket_, key_)); }

  void didLogoutSuccess() override {
    tryEnded(true);
    if (listener_) listener_->didLogoutSuccess();
  }
  void didLogoutFail(const QelErrorInfos& error) override {
    const bool isHungUp = error.qelCode == 0 && (error.sdkCode == QelErrorCode::SessionBroken ||
                                                 error.sdkCode == QelErrorCode::SendFail);
    pause_ = isHungUp ? 2 * pause_ : kPause;
    // A server that refuses the ticket does not know the login any more.
    tryEnded(isHungUp ? pause_ > kLongestPause : error.qelCode != 0 && error.qelCode != kNotKept);
    if (listener_) listener_->didLogoutFail(error);
  }

 private:
  void tryEnded(bool isSettled) {
    const auto& phone = context_.dataSource->localSystem;
    if (phone && !uid_.empty()) {
      phone->postNotification("QelLogoutEnded", std::map<std::string, BridgeObject>{{"uid", uid_}});
    }
    if (ticket_.empty()) return;
    if (isSettled) return change(context_, [this](Tickets& all) { all.erase(ticket_); });
    const auto self = shared_from_this();
    CXPTaskBase::PushDelayTask(context_.task, {self, [self] { self->sendAgain(); }}, pause_);
  }

  QelContext& context_;
  const std::string ticket_;
  const std::string key_;
  /// Another program at the server's port hangs up until it has left. A new server in the old one's
  /// place cannot read the request and hangs up for ever, so there the tries have an end.
  base::Millis pause_ = kPause;
  std::shared_ptr<QelLogoutCallback> listener_;
  /// Empty from the second try on, whose request names nobody.
  std::string uid_;
};

}  // namespace

void tellOfSignOut(QelContext& context, const std::shared_ptr<QelRequest>& logoff) {
  const QelRequestPacker& packer = *logoff->packer;
  if (!packer.b2.empty()) {
    change(context, [&](Tickets& all) { all[packer.b2] = packer.b2Key; });
  }
  std::make_shared<SignOut>(context, packer.b2, packer.b2Key)->send(logoff);
}

void tellOfEarlierSignOuts(QelContext& context) {
  for (const auto& [ticket, key] : kept(context).tickets) {
    std::make_shared<SignOut>(context, ticket, key)->sendAgain();
  }
}

}  // namespace qel
