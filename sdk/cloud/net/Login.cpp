#include "sdk/cloud/net/Login.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "base/Process.h"

namespace cloud {
namespace {

class NoContext final : public xpZelvarSDKContext {
 public:
  std::string getCachePath() const override { return {}; }
  uint64_t getUin() const override { return 0; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  bool wantsLog(xpZelvarLogLevel) const override { return false; }
  void sendRequest(const std::string&, std::string, Completion completion) override {
    constexpr int kNotSent = -1;
    completion(kNotSent, {});
  }
};

struct State {
  std::mutex mutex;
  std::shared_ptr<xpZelvarSDKContext> context = std::make_shared<NoContext>();
  std::atomic<uint64_t> loginNumber = 1;
  Login groupLogin;
  uint64_t group = 0;
};

State& state() {
  return *base::shared<State>();
}

}  // namespace

bool Login::isCurrent() const {
  return *this && *this == currentLogin();
}

Login currentLogin() {
  return {.uin = context()->getUin(), .number = state().loginNumber};
}

void endLogin() {
  ++state().loginNumber;
}

std::shared_ptr<xpZelvarSDKContext> context() {
  const std::lock_guard lock(state().mutex);
  return state().context;
}

void registerContext(std::shared_ptr<xpZelvarSDKContext> context) {
  if (!context) context = std::make_shared<NoContext>();
  const std::lock_guard lock(state().mutex);
  std::swap(state().context, context);
}

void tellChanged(const Login& login, const CloudLists& lists) {
  if (!lists.empty() && login.isCurrent()) context()->listsChanged(lists);
}

uint64_t currentGroup(const Login& login) {
  const std::lock_guard lock(state().mutex);
  return state().groupLogin == login ? state().group : 0;
}

void setCurrentGroup(const Login& login, uint64_t groupId) {
  const std::lock_guard lock(state().mutex);
  state().groupLogin = login;
  state().group = groupId;
}

}  // namespace cloud
