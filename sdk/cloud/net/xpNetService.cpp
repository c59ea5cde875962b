#include "sdk/cloud/net/xpNetService.h"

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

}  // namespace

void xpNetService::exchange(const std::string& service, uint32_t number, const Message& request,
                            std::shared_ptr<Message> response,
                            std::function<void(int, std::shared_ptr<Message>)> done,
                            const cloud::Login& login) {
  if (!login.isCurrent()) return done(cloud::notSignedIn, nullptr);

  const std::shared_ptr<xpZelvarSDKContext> context = cloud::context();
  const std::string openId = context->getOpenID();
  const uint64_t group = cloud::currentGroup(login);
  zelvar::ExtReqHead head;
  if (!openId.empty()) fillToken(*context, openId, *head.mutable_token_info());
  if (group != 0) fillGroup(group, login.uin, *head.mutable_group_info());
  const bool hasHead = head.has_token_info() || head.has_group_info();

  std::optional<std::string> bytes =
      zelvar::packRequest(hasHead ? &head : nullptr, number, request);
  if (!bytes) return done(cloud::requestNotPacked, nullptr);

  context->sendRequest("zelvar." + service + "." + std::to_string(number), std::move(*bytes),
                       [number, login, response = std::move(response), done = std::move(done)](
                           int code, std::string_view received) {
                         if (!login.isCurrent()) return done(cloud::notSignedIn, nullptr);
                         if (code != 0) return done(code, response);
                         if (!zelvar::unpackResponse(received, number, *response)) {
                           return done(cloud::responseNotRead, nullptr);
                         }
                         done(0, response);
                       });
}
