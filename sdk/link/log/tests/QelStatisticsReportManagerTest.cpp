#include "sdk/link/log/QelStatisticsReportManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <mutex>

#include "base/Files.h"
#include "base/Inflate.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/request/testing/TestLink.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

/// A statistics service that can be down, and a link that reports to it.
class ReportsTest : public ::testing::Test {
 protected:
  ReportsTest() {
    base::Deployment deployment;
    deployment.setText("statistics.host", "127.0.0.1");
    deployment.setNumber("statistics.port", server_.port());
    const auto old = link_.context.configManager;
    link_.context.configManager =
        std::make_shared<ConfigManager>(link_.folder / "config.xml", deployment);
    link_.context.configManager->appInfo = old->appInfo;
    link_.context.configManager->commParameter.accReportCount = 3;
    link_.phone->facts["documentpath"] = link_.folder.path().string();
  }

  /// Ends on the link's task, where a response may be arriving just then.
  std::shared_ptr<QelStatisticsReportManager> start() {
    auto manager = std::make_shared<QelStatisticsReportManager>(&link_.context, "report.data", 0);
    manager->init();
    return {manager.get(), [this, manager](auto*) mutable {
              CXPTaskBase::RunAndWait(link_.context.task, std::weak_ptr(manager),
                                      [&] { manager.reset(); });
            }};
  }
  bool waitForBodies(size_t count) {
    return base::wait([&] { return bodies().size() >= count; }, std::chrono::seconds(20));
  }
  std::vector<std::string> bodies() {
    std::lock_guard lock(mutex_);
    return bodies_;
  }
  static void report(QelStatisticsReportManager& manager, const std::string& cmd) {
    QelReport event;
    event.cmd = cmd;
    event.ret = -1;
    event.seq = "a&b";
    manager.reportData(event);
  }

  std::atomic<bool> isDown_{false};
  std::atomic<int> tries_{0};

 private:
  std::mutex mutex_;
  std::vector<std::string> bodies_;
  base::HttpServer server_{[this](const base::HttpRequest& request, base::Connection&) {
    ++tries_;
    if (isDown_) return std::optional<base::HttpResponse>();
    std::lock_guard lock(mutex_);
    bodies_.push_back(base::inflate(request.body, 1 << 20, base::Packing::zlib).value_or("?"));
    return std::optional(base::HttpResponse{});
  }};

 protected:
  TestLink link_;
};

TEST_F(ReportsTest, SendsFullBatches) {
  const auto manager = start();
  for (const char* cmd : {"one", "two", "", "three"}) report(*manager, cmd);
  ASSERT_TRUE(waitForBodies(1));
  const std::string body = bodies().front();
  EXPECT_TRUE(body.starts_with("appid=1000&releaseversion=&puv=V1_IPH&device=a+phone"));
  EXPECT_NE(body.find("&1_1=one&1_2=wifi&1_3=-1"), std::string::npos) << body;
  EXPECT_NE(body.find("&3_11=a%26b&"), std::string::npos) << "a value can't begin another";
  EXPECT_TRUE(body.ends_with("&count=3"));
}

TEST_F(ReportsTest, ACallerNamesTheAppAndItsDescriptionStays) {
  const auto manager = start();
  CXPTaskBase::RunAndWait(link_.context.task, link_.context.task,
                          [&] { manager->setCommonReportInfo({.appid = 77}); });
  for (int i = 0; i < 3; ++i) report(*manager, "one");
  ASSERT_TRUE(waitForBodies(1));
  EXPECT_TRUE(bodies().front().starts_with("appid=77&releaseversion=&puv=V1_IPH&device=a+phone"));
}

TEST_F(ReportsTest, WhatCannotBeDeliveredWaitsForTheNextStart) {
  isDown_ = true;
  {
    const auto manager = start();
    for (int i = 0; i < 3; ++i) report(*manager, "lost?");
    const auto file = link_.folder / "data/report.data";
    ASSERT_TRUE(
        base::wait([&] { return std::filesystem::exists(file); }, std::chrono::seconds(30)));
  }
  isDown_ = false;
  const auto again = start();
  ASSERT_TRUE(waitForBodies(1));
  EXPECT_NE(bodies().front().find("1_1=lost?"), std::string::npos);
}

TEST(ReportCache, TheOldestMakeRoomAndDamageIsForgotten) {
  const base::testing::TempFolder folder;
  {
    qel::ReportCache cache(folder / "report.data");
    for (const char letter : {'a', 'b', 'c'}) cache.add(std::string(200'000, letter));
    cache.drop("unknown");
  }
  qel::ReportCache cache(folder / "report.data");
  cache.load();
  ASSERT_EQ(cache.bodies().size(), 2u);
  EXPECT_EQ(cache.bodies().front().front(), 'b');

  const std::string whole = base::readFile(folder / "report.data").value();
  ASSERT_TRUE(base::replaceFile(folder / "damaged", whole.substr(0, whole.size() / 2)));
  qel::ReportCache damaged(folder / "damaged");
  damaged.load();
  EXPECT_TRUE(damaged.bodies().empty());
  EXPECT_FALSE(std::filesystem::exists(folder / "damaged"));
}

}  // namespace
