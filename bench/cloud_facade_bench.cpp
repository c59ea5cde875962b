// links: sdk_cloud_facade sdk_cloud_facade_testing
//
// What models cost on top of the core: a category of 100,000 files from the cache, and a folder of
// 10,000 entries that arrives in 20 pages. Then the first opening of larger and larger folders.
#include <malloc.h>

#include <cstdio>

#include "bench/Measure.h"
#include "bench/ReadyService.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"

namespace {

const int kRounds = roundsOr(3);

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
  printRatio(what, "ms", withModels * 1e3, "the core alone", coreAlone * 1e3);
}

/// Heap bytes for each model, with the allocator's own.
double bytesOfModel(const zelvar::FileItem& item) {
  std::vector<ZelvarFilePtr> models(10'000);
  const size_t before = mallinfo2().uordblks;
  for (ZelvarFilePtr& model : models) model = facade::fileWithFileItem(item);
  return static_cast<double>(mallinfo2().uordblks - before) / static_cast<double>(models.size());
}

/// With the whole program's processor time, which a busy machine does not stretch.
void openFolderOf(int files) {
  const auto service = std::make_shared<ReadyService>(files);
  const auto context = facade::testing::appContextOver(service);
  const auto sdk = base::shared<ZelvarSDK>();
  sdk->reset();
  sdk->setContext(context);
  int deliveries = 0;
  const double begin = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
  untilFinished<2>([&](auto block) {
    sdk->fetchDirFileList("key", [&, block](const auto&... listing) {
      ++deliveries;
      block(listing...);
    });
  });
  const double spent = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - begin;
  std::printf("first opening of %6d files      %5.0f ms of the processor   %d deliveries\n", files,
              spent, deliveries);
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
  for (const int files : {10'000, 20'000, 50'000, 100'000}) openFolderOf(files);
}
