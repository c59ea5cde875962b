#include "sdk/cloud/files/testing/CloudPhone.h"

#include <algorithm>

#include "base/RandomSource.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace cloud::testing {
namespace {

constexpr int kTimedOut = 90'000'200;
constexpr base::Millis kTimeout(30'000);

template <class Request>
std::string withPageSize(const std::string& bytes, uint32_t command, int size) {
  Request request;
  zelvar::unpackRequest(bytes, command, nullptr, request);
  request.set_page_size(static_cast<decltype(request.page_size())>(size));
  return *zelvar::packRequest(nullptr, command, request);
}

}  // namespace

CloudPhone::CloudPhone(service::Cloud& cloud, std::filesystem::path cacheFolder)
    : cloud_(cloud), cacheFolder_(std::move(cacheFolder)) {}

base::Millis CloudPhone::onTheWay() const {
  const bool slow = base::random().below(3) == 0;
  const base::Millis quick = std::min(slowest, base::Millis(60));
  return base::Millis(
      1 + base::random().below(static_cast<uint64_t>((slow ? slowest : quick).count())));
}

void CloudPhone::sendRequest(const std::string& command, std::string request,
                             Completion completion) {
  if (pageSize > 0 && command.ends_with(".2222")) {
    request = withPageSize<zelvar::DiskDirFileInfoListMsgReq>(request, 2222, pageSize);
  } else if (pageSize > 0 && command.ends_with(".26113")) {
    request = withPageSize<zelvar::LibInfoListGetMsgReq>(request, 26113, pageSize);
  }
  const bool requestLost = base::random().below(100) < lossPercent;
  const bool responseLost = base::random().below(100) < lossPercent;
  const bool responseDamaged = base::random().below(100) < lossPercent;
  if (requestLost) {
    responses_->postAfter(kTimeout, [=] { completion(kTimedOut, {}); });
    return;
  }
  network_->postAfter(onTheWay(), [=, this, user = uin] {
    const service::Answer response = cloud_.answer(user, command, request);
    responses_->postAfter(responseLost ? kTimeout : onTheWay(), [=] {
      if (responseLost) return completion(kTimedOut, {});
      completion(response.code, responseDamaged ? "\xff" : std::string_view(response.body));
    });
  });
}

}  // namespace cloud::testing
