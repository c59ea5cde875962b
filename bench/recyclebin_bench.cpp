// links: app_settings sdk_cloud_facade_testing platform_ui platform_foundation
//
// Restoring 5,000 selected items on the recycle bin's page, from the first request until the rows
// have gone, beside the same 50 requests through the facade alone. The service answers at once.
#include <QGuiApplication>
#include <cstdio>

#include "app/features/settings/bin/ZVRecyclebinViewController.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/recycle.pb.h"

namespace {

constexpr int kItems = 5'000;
constexpr int kBatch = 100;
const int kRounds = roundsOr(5);

/// Lists all its items on one page, and restores whatever it is asked for.
class ReadyBin final : public xpZelvarSDKContext {
 public:
  std::string getCachePath() const override { return cache_.path().string(); }
  uint64_t getUin() const override { return 1; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  void sendRequest(const std::string& command, std::string request,
                   Completion completion) override {
    int64_t none = 0;
    firstRequestUs.compare_exchange_strong(none, base::clock().monotonicUs());
    responses_->post(
        [=] { completion(0, command.ends_with(".2708") ? restored(request) : listing()); });
  }

  /// When the first request came since this was set to 0.
  std::atomic<int64_t> firstRequestUs = 0;

 private:
  static std::string listing() {
    zelvar::DiskRecycleListMsgRsp reply;
    for (int i = 0; i < kItems; ++i) {
      auto& file = *reply.add_files();
      file.set_file_id("3f2c1a9e-7b4d-4e8a-9c61-" + std::to_string(100'000'000'000 + i));
      file.set_file_name(std::to_string(i) + ".txt");
    }
    reply.set_finish_flag(true);
    return zelvar::packResponse(2702, reply);
  }
  static std::string restored(const std::string& bytes) {
    zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
    zelvar::unpackRequest(bytes, 2708, nullptr, request);
    zelvar::DiskRecycleDirFileBatchRestoreMsgRsp reply;
    for (const auto& file : request.files()) reply.add_files()->set_file_id(file.file_id());
    return zelvar::packResponse(2708, reply);
  }

  const base::testing::TempFolder cache_;
  const base::ExecutorPtr responses_ = base::makeExecutor("responses");
};

void runUntil(const std::function<bool()>& condition) {
  while (!condition()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

double facadeAlone(const ZelvarFileList& files) {
  return seconds([&] {
    const base::Signal ended;
    const auto open = std::make_shared<std::atomic<int>>(kItems / kBatch);
    for (int from = 0; from < kItems; from += kBatch) {
      base::shared<ZelvarSDK>()->restoreRecycleFile(files.mid(from, kBatch), {}, [=](auto...) {
        if (--*open == 0) ended.raise();
      });
    }
    ended.wait();
  });
}

double onThePage(ZVRecyclebinViewController& page, ReadyBin& service) {
  const ui::Driver driver;
  page.setEditing(true);
  page.checkAllAction(*page.defalutCheckAllItem());
  driver.settle();
  driver.tap("还原");
  driver.settle();
  service.firstRequestUs = 0;
  ui::Alert::open().back()->press(1);  // the first is the way out
  runUntil([&] { return !page.hasData(); });
  return static_cast<double>(base::clock().monotonicUs() - service.firstRequestUs) / 1e6;
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path()));
  const auto service = std::make_shared<ReadyBin>();
  const auto context = facade::testing::appContextOver(service);
  base::shared<ZelvarSDK>()->setContext(context);

  const auto page = std::make_shared<ZVRecyclebinViewController>();
  const auto window = std::make_shared<ui::Window>();
  window->setRootController(std::make_shared<ui::NavigationController>(page));
  window->makeKeyAndVisible();

  double ours = 1e9;
  double alone = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    runUntil([&] { return page->hasData(); });
    ZelvarFileList files;
    for (const ListItem& item : page->itemArray()) files << item.as<ZelvarFile>();
    alone = std::min(alone, facadeAlone(files));
    ours = std::min(ours, onThePage(*page, *service));
  }
  printRatio("restoring " + std::to_string(kItems) + " items", "ms", ours * 1e3, "the facade alone",
             alone * 1e3);
}
