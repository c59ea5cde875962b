#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Log.h"
#include "base/Simulation.h"
#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelImage.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/core/QelTraceString.h"
#include "sdk/link/core/Util.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

struct Ear final : Observer {
  explicit Ear(std::function<void()> then = {}) : then(std::move(then)) {}
  void notify(const std::string& name, const std::any&) override {
    heard.push_back(name);
    if (then) then();
  }
  const char* observerName() const override { return "Ear"; }

  std::vector<std::string> heard;
  std::function<void()> then;
};

/// Answers with what it is given, or with an error.
struct Facts final : QelLocalSystem {
  int get(std::map<std::string, std::string>& asked) override {
    for (auto& [key, value] : asked) {
      if (values.contains(key)) value = values[key];
    }
    return result;
  }
  int save(const std::map<std::string, std::string>& pairs) override {
    for (const auto& [key, value] : pairs) values[key] = value;
    return result;
  }
  void postNotification(const std::string&, const BridgeObject&) override {}
  void postNotification(const std::string&, const std::map<std::string, BridgeObject>&) override {}
  int getLoginInfo(QelLoginType, const std::string&, QelLoginInfo&) override { return 0; }
  int saveLoginInfo(QelLoginType, const std::string&, const QelLoginInfo&) override { return 0; }
  int delLoginInfo(QelLoginType, const std::string&) override { return 0; }
  int getLoginInfo(QelLoginType, std::map<std::string, QelLoginInfo>&) override { return 0; }

  std::map<std::string, std::string> values;
  int result = 0;
};

}  // namespace

TEST(NotificationCenter, TellsTheLivingAndLetsThemPostAndRegister) {
  NotificationCenter center;
  const auto later = std::make_shared<Ear>();
  const auto first = std::make_shared<Ear>([&] {
    center.addObserver(later, "a");
    center.postNotification("b");
  });
  auto gone = std::make_shared<Ear>();
  center.addObserver(first, "a");
  center.addObserver(gone, "a");
  center.addObserver(later, "b");
  gone = nullptr;

  center.postNotification("a");
  EXPECT_THAT(first->heard, ElementsAre("a"));
  EXPECT_THAT(later->heard, ElementsAre("b"));
  first->then = nullptr;
  center.postNotification("a");
  EXPECT_THAT(later->heard, ElementsAre("b", "a"));
}

TEST(Alarm, RingsOnItsTaskUntilItIsStoppedOrNobodyListens) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  const auto network = runtime::SimulatedNetwork::make();
  auto listener = std::make_shared<int>();
  std::vector<std::string> rings;
  const auto ring = [&](const char* name) { return [&rings, name] { rings.push_back(name); }; };
  CScopePtr<CXPTaskBase> task;
  std::optional<qel::Alarm> once, often;
  machine.call(phone, [&] {
    network->join();
    task = std::make_shared<CXPTaskIO>("main");
    task->Start();
    once.emplace(task);
    often.emplace(task);
    once->once(5s, listener, ring("early"));
    once->once(8s, listener, ring("once"));  // takes the place of the first
    often->repeat(3s, listener, ring("often"));
  });
  machine.runFor(7s);
  EXPECT_THAT(rings, ElementsAre("often", "often"));
  EXPECT_TRUE(once->isSet());
  machine.runFor(2500ms);
  EXPECT_THAT(rings, ElementsAre("often", "often", "once", "often"));
  EXPECT_FALSE(once->isSet());
  machine.call(phone, [&] { often->stop(); });
  machine.runFor(10s);
  EXPECT_EQ(rings.size(), 4u);

  machine.call(phone, [&] { often->once(1s, listener, ring("nobody")); });
  listener = nullptr;
  machine.runFor(2s);
  EXPECT_EQ(rings.size(), 4u);
  machine.call(phone, [&] {
    once.reset();
    often.reset();
    task->Stop();
    task = nullptr;
  });
}

TEST(QelTaskManager, SharesAWorkerUntilTheLastUserReleasesIt) {
  QelTaskManager manager;
  EXPECT_EQ(manager.alloc(""), nullptr);
  const auto report = manager.alloc("report");
  EXPECT_EQ(manager.alloc("report"), report);
  manager.release("report", report);
  EXPECT_TRUE(report->IsStarted());
  manager.release("report", report);
  EXPECT_FALSE(report->IsStarted());
  const auto next = manager.alloc("report");
  EXPECT_NE(next, report) << "its last user may still be stopping that one";
  bool ran = false;
  EXPECT_TRUE(CXPTaskBase::RunAndWait(next, next, [&] { ran = true; }));
  EXPECT_TRUE(ran);

  std::vector<std::string> names;
  std::vector<std::shared_ptr<CXPTaskIO>> pool;
  for (int i = 0; i < 6; ++i) pool.push_back(manager.alloc("dns", QelTaskType::Pool));
  for (const auto& task : pool) names.push_back(task->GetName());
  EXPECT_THAT(names, ElementsAre("dns_00", "dns_01", "dns_02", "dns_03", "dns_04", "dns_00"));

  manager.stopAll();
  EXPECT_FALSE(next->IsStarted());
  EXPECT_EQ(manager.alloc("report"), nullptr);
}

TEST(QelDataSource, MapsWhatThePhoneSays) {
  base::setLogHook([](const base::LogLine&) {});
  const auto facts = std::make_shared<Facts>();
  const QelDataSource source(facts);
  const struct {
    const char* status;
    int reachability;
    const char* name;
  } cases[] = {{"0", 1, "unknown"}, {"1", 0, "none"}, {"2", 1, "2g"},
               {"4", 1, "4g"},      {"5", 2, "wifi"}, {"7", 1, "unknown"}};
  for (const auto& c : cases) {
    facts->values["networkstatus"] = c.status;
    EXPECT_EQ(source.getCurrentReachabilityStatus(), c.reachability) << c.status;
    EXPECT_EQ(source.getNetworkType(), c.name);
  }
  facts->values["platform"] = "4";
  facts->values["runmode"] = "3";
  EXPECT_TRUE(source.isPCPlatform());
  EXPECT_TRUE(source.isBackground());

  EXPECT_TRUE(source.save("number", int64_t{-7}));
  int64_t number = 0;
  EXPECT_TRUE(source.get("number", number));
  EXPECT_EQ(number, -7);
  std::string text = "as before";
  EXPECT_FALSE(source.get("nothing", text));
  EXPECT_EQ(text, "as before");

  facts->result = 3;
  EXPECT_EQ(source.getCurrentApn(), QelAPNType::unknow);
  const QelDataSource nobody(nullptr);
  EXPECT_EQ(nobody.getPlatform(), QelPlatform::Phone);
  EXPECT_FALSE(nobody.isBackground());
  base::setLogHook(nullptr);
}

TEST(QelErrorInfos, TellsTheApplicationTheServersCodeBeforeOurs) {
  const struct {
    int sdkCode;
    int qelCode;
    std::string qelMsg;
    std::string sdkMsg;
    int publicCode;
    std::string publicMsg;
    int subCode;
  } cases[] = {
      {0, 0, "", "请求成功", 0, "", 0},
      {-620, 0, "", "连接超时", 3, "connect timeout", -620},
      {-604, 0, "", "解包错误", 9, "unpack data error", -604},
      {-605, 0, "", "", 2, "connect failed", -605},
      {-999, 0, "", "", 10, "system error", -999},
      {-622, 1, "", "接收超时", 11, "server error", 1},
      {0, 10101, "", "请求成功", 10101, "cmd不符合命名规范", 10101},
      {0, 10500, "", "请求成功", 10500, "", 10500},
      {0, -5, "in its own words", "请求成功", 11, "in its own words", -5},
  };
  for (const auto& c : cases) {
    QelErrorInfos infos;
    infos.sdkCode = c.sdkCode;
    infos.qelCode = c.qelCode;
    infos.qelMsg = c.qelMsg;
    BuildErrorInfo(infos);
    EXPECT_EQ(infos.sdkMsg, c.sdkMsg) << c.sdkCode;
    EXPECT_EQ(infos.cloudQelCode, c.publicCode) << c.qelCode;
    EXPECT_EQ(infos.cloudQelMsg, c.publicMsg);
    EXPECT_EQ(infos.cloudQelSubCode, c.subCode);
  }
}

TEST(Util, ConvertsAddressesAndAddressesOfPages) {
  EXPECT_EQ(Util::Int2ip(Util::ip2Int("192.168.0.1")), "192.168.0.1");
  EXPECT_EQ(Util::Int2ip(-1), "255.255.255.255");
  EXPECT_EQ(Util::ip2Int("1.2.3.260"), 0x01020304);
  EXPECT_EQ(Util::UrlEncode("a b/~\xC3\xBC"), "a+b%2F~%C3%BC");

  const struct {
    const char* url;
    bool isOne;
    const char* host;
    uint16_t port;
  } cases[] = {{"http://host:8080/path", true, "host", 8080},
               {"http://host/a:1", true, "host", 80},
               {"http://:81", true, "", 81},
               {"host/path", false, "-", 1},
               {"http:///path", false, "-", 1}};
  for (const auto& c : cases) {
    std::string host = "-";
    uint16_t port = 1;
    EXPECT_EQ(ParseUrl(c.url, host, port), c.isOne) << c.url;
    EXPECT_EQ(host, c.host);
    EXPECT_EQ(port, c.port);
  }
}

// Worked out by another program.
TEST(Util, FingerprintsAsTheServerDoes) {
  EXPECT_EQ(SuperFastHash(""), 0x00000000u);
  EXPECT_EQ(SuperFastHash("a"), 0x4866210bu);
  EXPECT_EQ(SuperFastHash("ab\xff"), 0x2127e9bau);
  EXPECT_EQ(SuperFastHash("\x80"), 0x0afd7ff4u);
  EXPECT_EQ(SuperFastHash("token V1_IPH phone"), 0xc8c4752bu);
  EXPECT_EQ(SuperFastHash("12345678"), 0x68650468u);
}

TEST(QelImage, KnowsAPngByItsHead) {
  const std::string png("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\1\0\0\0\0\x20", 24);
  EXPECT_TRUE(QelImage(png).isPng());
  EXPECT_EQ(QelImage(png).width(), 256u);
  EXPECT_EQ(QelImage(png).height(), 32u);
  EXPECT_FALSE(QelImage(std::string_view(png).substr(0, 23)).isPng());
  EXPECT_FALSE(QelImage("<html>an error page of a proxy</html>").isPng());
}

TEST(QelTraceString, ReadsFromFirstToLast) {
  QelTraceString trace;
  trace.traceStr("a");
  trace.traceFormat("%d%%", 5);
  trace.traceFront("b");
  EXPECT_EQ(trace.text(), "b|a|5%|");
}
