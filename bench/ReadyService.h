#pragma once

#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SamplePhotos.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"

/// A cloud of 100,000 pictures and videos and a folder of 10,000, for benchmarks that fill the
/// cache.

inline constexpr int kCategory = 24;

/// The responses of a whole list, page by page, and a last one that brings no changes.
template <class Page>
std::vector<std::string> pagesOf(uint32_t command, int pages, int pageSize) {
  std::vector<std::string> responses;
  for (int number = 0; number <= pages; ++number) {
    Page page;
    for (int i = 0; number < pages && i < pageSize; ++i) {
      *page.add_files() = photo(number * pageSize + i);
    }
    page.set_server_version(std::to_string(std::min(number + 1, pages)));
    page.set_finish_flag(number + 1 >= pages);
    responses.push_back(zelvar::packResponse(command, page));
  }
  return responses;
}

/// A service that has its responses ready. A version is the number of the page that follows.
class ReadyService final : public xpZelvarSDKContext {
 public:
  explicit ReadyService(int folderSize = 10'000)
      : folder_(pagesOf<zelvar::DiskDirFileInfoListMsgRsp>(2222, folderSize / 500, 500)) {}

  std::string getCachePath() const override { return cache_.path().string(); }
  uint64_t getUin() const override { return uin; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  void sendRequest(const std::string& command, std::string request,
                   Completion completion) override {
    const std::string& response =
        command.ends_with(".2222")
            ? folder_.at(pageAfter<zelvar::DiskDirFileInfoListMsgReq>(request, 2222))
            : category_.at(pageAfter<zelvar::LibInfoListGetMsgReq>(request, 26113));
    responses_->post([&response, completion = std::move(completion)] { completion(0, response); });
  }

  std::atomic<uint64_t> uin = 1;

 private:
  template <class Request>
  static size_t pageAfter(const std::string& bytes, uint32_t command) {
    Request request;
    zelvar::unpackRequest(bytes, command, nullptr, request);
    return std::stoul("0" + request.local_version());
  }

  const base::testing::TempFolder cache_;
  const base::ExecutorPtr responses_ = base::makeExecutor("responses");
  const std::vector<std::string> category_ =
      pagesOf<zelvar::LibInfoListGetMsgRsp>(26113, 100, 1000);
  const std::vector<std::string> folder_;
};

/// Seconds until the request's last call, whose flag is the block's argument of this index.
template <size_t finished, class Request>
double untilFinished(const Request& request) {
  return seconds([&] {
    const base::Signal ended;
    request([ended](const auto&... arguments) {
      if (std::get<finished>(std::tie(arguments...))) ended.raise();
    });
    ended.wait();
  });
}
