#include "sdk/cloud/net/xpNetService.h"

#include "base/Process.h"
#include "base/RandomSource.h"
#include "sdk/cloud/net/PerLogin.h"
#include "sdk/cloud/protocol/Envelope.h"

namespace {

void fillToken(const xpZelvarSDKContext& context, const std::string& openId,
               zelvar::TokenInfo& token) {
  token.set_open_id(openId);
  if (context.getLoginType() != 0) {
    token.set_token_type(zelvar::TOKEN_TYPE_ACCESS_TOKEN);
    token.set_access_token(context.getAccessToken());
    token.set_refresh_token(context.getRefreshToken());
  } else {
    token.set_token_type(zelvar::TOKEN_TYPE_OPEN_KEY);
    token.set_open_key(context.getOpenKey());
  }
}

void fillGroup(uint64_t group, uint64_t uin, zelvar::GroupInfo& info) {
  info.set_group_id(group);
  info.set_uin(uin);
  info.set_user_type(zelvar::GROUP_USER_TYPE_DEFAULT);
}

/// The revision of the service that the phone's lists show.
using ShownRevision = cloud::PerLogin<uint64_t>;

ShownRevision& shownRevision() {
  return *base::shared<ShownRevision>();
}

/// False for a stale response: the lists show a later state already. `known` was theirs when the
/// request went out.
bool advance(const cloud::Login& login, uint64_t known, const zelvar::RspHead& head) {
  if (!head.has_revision()) return true;
  return shownRevision().with(login, [&](uint64_t& shown) {
    // Who answers with less than was known before has been put back from an older copy.
    const bool isOlder = head.revision() < shown && head.revision() >= known;
    if (!isOlder) shown = head.revision();
    return !isOlder;
  });
}

}  // namespace

void xpNetService::pack(const Message& request, Exchange exchange) {
  const cloud::Login& login = exchange.login;
  if (!login.isCurrent()) return exchange.done(cloud::notSignedIn, nullptr, true);

  const std::shared_ptr<xpZelvarSDKContext> context = cloud::context();
  const std::string openId = context->getOpenID();
  const uint64_t group = cloud::currentGroup(login);
  zelvar::ExtReqHead head;
  if (!openId.empty()) fillToken(*context, openId, *head.mutable_token_info());
  if (group != 0) fillGroup(group, login.uin, *head.mutable_group_info());
  // The link sends a request again when its connection breaks.
  head.set_request_name(exchange.requestName.empty() ? base::random().uuid()
                                                     : exchange.requestName);

  std::optional<std::string> bytes = zelvar::packRequest(&head, exchange.number, request);
  if (!bytes) return exchange.done(cloud::requestNotPacked, nullptr, true);
  exchange.bytes = std::move(*bytes);
  send(std::make_shared<const Exchange>(std::move(exchange)));
}

void xpNetService::send(const std::shared_ptr<const Exchange>& exchange) {
  cloud::context()->sendRequest(
      exchange->command, exchange->bytes,
      [exchange, known = shownRevision().get(exchange->login)](
          int code, std::string_view received) { receive(exchange, known, code, received); });
}

void xpNetService::receive(const std::shared_ptr<const Exchange>& exchange, uint64_t knownRevision,
                           int code, std::string_view received) {
  if (!exchange->login.isCurrent()) return exchange->done(cloud::notSignedIn, nullptr, true);
  const bool isLatest = exchange->effect == Effect::none ||
                        advance(exchange->login, knownRevision, zelvar::headOf(received));
  if (!isLatest && exchange->effect == Effect::list) return send(exchange);
  if (code != 0) return exchange->done(code, exchange->response, isLatest);
  if (!zelvar::unpackResponse(received, exchange->number, *exchange->response)) {
    return exchange->done(cloud::responseNotRead, nullptr, isLatest);
  }
  exchange->done(0, exchange->response, isLatest);
}
