#include "sdk/cloud/net/testing/ScriptedContext.h"

#include <algorithm>
#include <utility>

#include "base/Text.h"

namespace cloud::testing {

size_t ScriptedContext::count(const std::string& command) const {
  return static_cast<size_t>(std::count_if(
      sent.begin(), sent.end(), [&](const Sent& each) { return each.command == command; }));
}

void ScriptedContext::sendRequest(const std::string& command, std::string request,
                                  Completion completion) {
  sent.push_back({command, std::move(request)});
  const uint32_t number = *base::toNumber<uint32_t>(base::split(command, '.').back());
  int code = 0;
  std::string response;
  // What nobody has scripted is answered with success and without a body.
  if (const auto found = script_.find(number); found != script_.end()) {
    response = found->second(Sent(sent.back()), code);
  }
  if (revision != 0) {
    zelvar::RspHead head;
    head.set_revision(revision);
    response += zelvar::packHead(head);
  }
  const auto deliver = [code, response = std::move(response), completion = std::move(completion)] {
    completion(code, response);
  };
  holding ? held.push_back(deliver) : responses_->post(deliver);
}

void ScriptedContext::release() {
  for (base::Block& block : std::exchange(held, {})) responses_->post(std::move(block));
}

}  // namespace cloud::testing
