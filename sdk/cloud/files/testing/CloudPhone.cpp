#include "sdk/cloud/files/testing/CloudPhone.h"

#include "base/RandomSource.h"

namespace cloud::testing {
namespace {

constexpr int timedOut = 90'000'200;
constexpr base::Millis timeout(30'000);

base::Millis onTheWay() {
  return base::Millis(1 + base::random().below(base::random().below(10) == 0 ? 2'000 : 60));
}

}  // namespace

CloudPhone::CloudPhone(service::Cloud& cloud, std::filesystem::path cacheFolder)
    : cloud_(cloud), cacheFolder_(std::move(cacheFolder)) {}

void CloudPhone::sendRequest(const std::string& command, std::string request,
                             Completion completion) {
  const bool requestLost = base::random().below(100) < lossPercent;
  const bool answerLost = base::random().below(100) < lossPercent;
  if (requestLost) {
    answers_->postAfter(timeout, [=] { completion(timedOut, {}); });
    return;
  }
  network_->postAfter(onTheWay(), [=, this, user = uin] {
    const service::Answer reply = cloud_.answer(user, command, request);
    answers_->postAfter(answerLost ? timeout : onTheWay(), [=] {
      answerLost ? completion(timedOut, {}) : completion(reply.code, reply.body);
    });
  });
}

}  // namespace cloud::testing
