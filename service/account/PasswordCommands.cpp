#include <algorithm>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/RandomSource.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "service/account/Account.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr int64_t kMostFailures = 10;
constexpr int64_t kLockedMs = 10 * 60 * 1000;
constexpr size_t kSaltSize = 16;

bool hasPassword(const View& account) {
  return value(account, "password").has_value();
}

/// Clients send a digest that is as good as the password, so it is not kept as it comes.
std::string hidden(std::string_view salt, std::string_view password) {
  return std::string(salt) + base::sha256(std::string(salt) + std::string(password));
}

void keepPassword(Account& account, const std::string& password) {
  if (password.empty()) throw Refusal{Code::badRequest};
  setValue(account, "password", hidden(base::random().bytes(kSaltSize), password));
  removeValue(account, "password.failures");
}

/// Whether one of them is the password. After too many wrong ones it refuses all for a while.
bool isPassword(Account& account, const std::vector<std::string>& given) {
  const int64_t now = base::clock().wallMs();
  int64_t failures = numberValue(account, "password.failures");
  if (failures + std::ssize(given) > kMostFailures) {
    const int64_t failed = numberValue(account, "password.failed");
    // The clock was set back: the wait begins anew, or it could last for years.
    if (now < failed) setValue(account, "password.failed", std::to_string(now));
    if (now < failed + kLockedMs) {
      throw Refusal{Code::passwordLocked, Refusal::Keep::changes};
    }
    failures = 0;
  }
  const std::string kept = value(account, "password").value_or("");
  const bool isRight = !kept.empty() && std::ranges::any_of(given, [&](const std::string& each) {
    return hidden(kept.substr(0, kSaltSize), each) == kept;
  });
  if (isRight) {
    removeValue(account, "password.failures");
  } else {
    setValue(account, "password.failures", std::to_string(failures + std::ssize(given)));
    setValue(account, "password.failed", std::to_string(now));
  }
  return isRight;
}

void checkPassword(Account& account, const std::vector<std::string>& given) {
  if (!isPassword(account, given)) throw Refusal{Code::wrongPassword, Refusal::Keep::changes};
}

void queryPassword(const View& account, const zelvar::PwdQueryMsgReq&,
                   zelvar::PwdQueryMsgRsp& reply) {
  reply.set_pwd_open(hasPassword(account));
}

void addPassword(Account& account, const zelvar::PwdAddMsgReq& request,
                 zelvar::PwdAddMsgRsp& reply) {
  if (!hasPassword(account)) {
    keepPassword(account, request.pwd());
  } else if (!isPassword(account, {request.pwd()})) {
    throw Refusal{Code::passwordExists, Refusal::Keep::changes};
  }  // else it was set before, and that answer was lost
  reply.set_signature(base::random().bytes(32));
}

void removePassword(Account& account, const zelvar::PwdDeleteMsgReq& request,
                    zelvar::PwdDeleteMsgRsp&) {
  if (!hasPassword(account)) return;
  checkPassword(account, {request.pwd()});
  removeValue(account, "password");
}

void modifyPassword(Account& account, const zelvar::PwdModifyMsgReq& request,
                    zelvar::PwdModifyMsgRsp& reply) {
  // The new one is right when the change was made before, and that answer was lost.
  checkPassword(account, {request.old_pwd(), request.new_pwd()});
  if (request.old_pwd() == request.new_pwd()) throw Refusal{Code::samePassword};
  keepPassword(account, request.new_pwd());
  reply.set_signature(base::random().bytes(32));
}

void verifyPassword(Account& account, const zelvar::PwdVerifyMsgReq& request,
                    zelvar::PwdVerifyMsgRsp& reply) {
  checkPassword(account, {request.pwd()});
  reply.set_signature(base::random().bytes(32));
}

}  // namespace

std::vector<Command> passwordCommands() {
  return {command(11001, &queryPassword), command(11002, &addPassword),
          command(11003, &removePassword), command(11004, &modifyPassword),
          command(11005, &verifyPassword)};
}

}  // namespace service
