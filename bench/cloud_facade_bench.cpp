// links: sdk_cloud_facade sdk_cloud_facade_testing
//
// What models cost on top of the core: a category of 100,000 files from the cache, and a folder of
// 10,000 entries that arrives in 20 pages.
#include <malloc.h>

#include <cstdio>

#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SamplePhotos.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

constexpr int kCategory = 24;
constexpr int kRounds = 3;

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
    responses.push_back(zelvar::packAnswer(command, page));
  }
  return responses;
}

/// A service that has its responses ready. A version is the number of the page that follows.
class ReadyService final : public xpZelvarSDKContext {
 public:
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
  const std::vector<std::string> folder_ =
      pagesOf<zelvar::DiskDirFileInfoListMsgRsp>(2222, 20, 500);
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

/// The best times of both, taken in turns, each after `prepare`.
template <class Prepare, class Models, class Core>
void report(const char* what, const Prepare& prepare, const Models& models, const Core& core) {
  double withModels = 1e9;
  double coreAlone = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    prepare();
    coreAlone = std::min(coreAlone, core());
    prepare();
    withModels = std::min(withModels, models());
  }
  std::printf("%-34s %5.0f ms   the core alone %5.0f ms   %.2f times\n", what, withModels * 1000,
              coreAlone * 1000, withModels / coreAlone);
}

/// Heap bytes for each model, with the allocator's own.
double bytesOfModel(const zelvar::FileItem& item) {
  std::vector<ZelvarFilePtr> models(10'000);
  const size_t before = mallinfo2().uordblks;
  for (ZelvarFilePtr& model : models) model = facade::fileWithFileItem(item);
  return static_cast<double>(mallinfo2().uordblks - before) / static_cast<double>(models.size());
}

}  // namespace

int main() {
  std::printf("a file's model: %.0f bytes without texts, %.0f with those of a photo\n",
              bytesOfModel({}), bytesOfModel(photo(1)));

  const auto service = std::make_shared<ReadyService>();
  const auto context = facade::testing::appContextOver(service);
  const auto sdk = base::shared<ZelvarSDK>();
  const auto core = base::shared<xpZelvarSDK>();
  sdk->setContext(context);

  const auto logOut = [&] { sdk->reset(); };
  const auto newUser = [&] {
    sdk->reset();
    ++service->uin;
  };
  // The models of each round stay, so that the next needs new memory, as a starting app does.
  std::vector<ZelvarFileList> kept;
  const auto categoryAsModels = [&] {
    return untilFinished<2>([&](auto block) {
      sdk->fetchFileListRecursively(
          kCategory, [&, block](const ZelvarFileList& files, bool more, bool finished, auto...) {
            if (finished) kept.push_back(files);
            block(files, more, finished);
          });
    });
  };
  const auto categoryOfCore = [&] {
    return untilFinished<3>(
        [&](auto block) { core->fetchFileListRecursively(kCategory, 0, block); });
  };
  report("100,000 files, first sync", newUser, categoryAsModels, categoryOfCore);
  report("100,000 files from the cache", logOut, categoryAsModels, categoryOfCore);
  report(
      "10,000 entries in 20 pages", newUser,
      [&] { return untilFinished<2>([&](auto block) { sdk->fetchDirFileList("key", block); }); },
      [&] {
        return untilFinished<2>([&](auto block) { core->fetchDirFileList({"key"}, block); });
      });
}
