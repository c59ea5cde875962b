#include <gtest/gtest.h>

#include "base/Digest.h"
#include "base/Simulation.h"
#include "base/Text.h"
#include "base/testing/TempFolder.h"
#include "sdk/transfer/upload/BlockDigests.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadReplies.h"
#include "sdk/transfer/upload/testing/FakeApplication.h"
#include "sdk/transfer/upload/xpProgressInfo.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"
#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"
#include "sdk/transfer/upload/xpToolKit.h"

namespace {

using base::testing::TempFolder;

std::vector<std::string> hexDigests(const std::string& bytes) {
  const std::map<std::string, std::string> files{{"file", bytes}};
  xpRESTfulSDK::init({}, std::make_shared<FakeApplication>(files));
  std::vector<std::string> digests;
  for (const auto& digest : xpRESTfulSDK::calcSHA("file")) digests.push_back(base::toHex(digest));
  return digests;
}

TEST(BlockDigests, StateAtEachBlockAndTheWholeAtTheEnd) {
  // Worked out with another program.
  EXPECT_EQ(hexDigests(std::string(524'289, '\0')),
            (std::vector<std::string>{"a9a367b44b8ffd0c81c3425071a7fb52861c3834",
                                      "592509180f18b674e7933c41aa550453df6ae2d6"}));
  const std::string block(524'288, '\0');
  EXPECT_EQ(hexDigests(block), std::vector{base::toHex(base::sha1(block))});
  EXPECT_EQ(hexDigests(block + block).size(), 2u);
  EXPECT_TRUE(hexDigests("").empty());
}

TEST(BlockDigests, AFileThatShrinksMeanwhileHasNone) {
  struct Shrinking final : FakeApplication {
    using FakeApplication::FakeApplication;
    struct File final : xpRESTfulFile {
      bool openFile() override { return true; }
      bool closeFile() override { return true; }
      bool readFile(char*, uint64_t& length, int64_t offset) override {
        length = offset == 0 ? length : 100;
        return true;
      }
      int64_t getFileLength() override { return 1'500'000; }
    };
    std::unique_ptr<xpRESTfulFile> createFile(const std::string&) override {
      return std::make_unique<File>();
    }
  };
  xpRESTfulSDK::init({}, std::make_shared<Shrinking>(std::map<std::string, std::string>()));
  EXPECT_TRUE(xpRESTfulSDK::calcSHA("any").empty());
}

/// Catches requests instead of sending them.
struct Wire final : UploadTransport {
  void MultiFormPostEx(UploadRequest request) override {
    std::lock_guard lock(mutex);
    requests.push_back(std::move(request));
  }
  void Stop(const std::string&) override {}
  int postReport(const std::string&, const std::string& json) override {
    {
      std::lock_guard lock(mutex);
      reports.push_back(json);
    }
    base::wakeWaiters();
    return 200;
  }
  /// The report about the file; empty until it comes.
  std::string reportOf(const std::string& file) {
    std::lock_guard lock(mutex);
    for (const std::string& report : reports) {
      if (report.find("\"t_file_name\": \"" + file) != std::string::npos) return report;
    }
    return {};
  }

  std::mutex mutex;
  std::vector<UploadRequest> requests;
  std::vector<std::string> reports;
};

class UploadWireTest : public ::testing::Test {
 protected:
  /// The n-th request, from 0.
  UploadRequest request(size_t n) {
    EXPECT_TRUE(base::wait(
        [&] {
          std::lock_guard lock(wire_->mutex);
          return wire_->requests.size() > n;
        },
        base::Millis(10'000)));
    std::lock_guard lock(wire_->mutex);
    return wire_->requests.at(n);
  }

  std::string start(const std::string& file, std::vector<std::string> sha = {"aa", "bb"}) {
    xpRESTfulSDK::init({folder_.path().string(), "phone OS", "10.3", "5.1, 7", "puv/1"},
                       application_);
    xpRESTfulSDK::setHosts("upload.test:81", "report.test");
    const std::string id = xpRESTfulSDK::createXpUploadTask({.uin = 42,
                                                             .descriptor = file,
                                                             .checkKey = "c0ffee",
                                                             .sha = std::move(sha),
                                                             .serverIP = "1.2.3.4",
                                                             .newVlt = true});
    xpRESTfulSDK::startTask(id);
    return id;
  }

  static std::string withoutNumber(std::string url) {
    const size_t at = url.find("&reqid=");
    return url.erase(at, url.find('&', at + 1) - at);
  }

  static void SetUpTestSuite() { UploadTransport::setShared(wire_); }
  void SetUp() override {
    std::lock_guard lock(wire_->mutex);
    wire_->requests.clear();
  }

  inline static const std::shared_ptr<Wire> wire_ = std::make_shared<Wire>();
  const TempFolder folder_;
  const std::shared_ptr<FakeApplication> application_ =
      std::make_shared<FakeApplication>(std::map<std::string, std::string>{
          {"small", std::string("a\0b", 3)}, {"large", std::string(524'290, 'x')}});
};

TEST_F(UploadWireTest, ASmallFileTravelsInItsAnnouncement) {
  const std::string id = start("small", {"bb"});
  const UploadRequest got = request(0);
  EXPECT_EQ(withoutNumber(got.url),
            "http://upload.test:81/fileup/zelvar?method=createfile&uin=42&filesha=bb&filesize=3"
            "&nettype=1&puv=puv%2f1&flag=0");
  ASSERT_EQ(got.parts.size(), 2u);
  EXPECT_EQ(got.parts[0].first, "jsoncreate");
  EXPECT_EQ(
      *got.parts[0].second,
      R"({"addchannel": 1, "blocks": [{"offset": 0, "sha": "bb", "size": 3}], "uploadkey": "c0ffee", )"
      R"("vlttoken": "67305985"})");
  EXPECT_EQ(got.parts[1].first, "data");
  EXPECT_EQ(*got.parts[1].second, std::string("a\0b", 3));
  EXPECT_EQ(got.headers,
            (decltype(got.headers){{"Content-Type", "multipart/form-data"}, {"Expect", ""}}));

  got.completion(0, "trace", R"({"retcode": 0, "uploadstate": 2})");
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, 0);
  ASSERT_TRUE(base::wait([&] { return !wire_->reportOf("small").empty(); }, base::Millis(10'000)));
  const upload::JsonReader report(wire_->reportOf("small"));
  const auto record = report["data"].elements().at(0);
  EXPECT_EQ(record["t_err_code"].number(), 0);
  EXPECT_EQ(record["t_err_msg"].text(), "");
  EXPECT_EQ(record["t_app_ver"].text(), "sdk_5.1__7");
  EXPECT_EQ(record["t_server_ip"].text(), "http://upload.test:81/fileup/zelvar");
  EXPECT_EQ(application_->log().find("c0ffee"), std::string::npos) << "the key opens the upload";
}

TEST_F(UploadWireTest, BlocksGoWhereTheServerWantsThem) {
  xpRESTfulSDK::setNetType(uploadNetType::cellular3G);
  const std::string id = start("large");
  const UploadRequest announcement = request(0);
  EXPECT_EQ(announcement.maxConnCount, 2u);
  EXPECT_EQ(announcement.parts.size(), 1u);
  announcement.completion(0, "", R"({"retcode": 0, "ukeyid": "s3cret", "channels":
                                     [{"id": 4, "offset": 524288.0}]})");
  const UploadRequest last = request(1);
  EXPECT_EQ(
      withoutNumber(last.url),
      "http://upload.test:81/fileup/zelvar?method=upload&uin=42&nettype=1&puv=puv%2f1&flag=0");
  EXPECT_EQ(*last.parts[0].second,
            R"({"channel": {"id": 4, "offset": 524288}, "ex": "", "ukeyid": "s3cret", )"
            R"("vlttoken": "67305985"})");
  EXPECT_EQ(*last.parts[1].second, "xx");

  last.completion(0, "", R"({"channel": {"id": 4, "offset": 0, "ex": "no"}, "ex": "back"})");
  const UploadRequest first = request(2);
  EXPECT_NE(first.parts[0].second->find(R"("ex": "back")"), std::string::npos);
  EXPECT_EQ(first.parts[1].second->size(), 524'288u);

  // Three failures of one request end the task, with the last one's code.
  first.completion(20'007, "", "");
  request(3).completion(0, "", "<html>");
  EXPECT_NE(request(4).parts[0].second->find(R"("ex": "")"), std::string::npos);
  request(4).completion(0, "", R"({"retcode": -5, "retmsg": "no", "ukeyid": "s3cret"})");
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, -5);
  EXPECT_EQ(application_->log().find("s3cret"), std::string::npos);
  xpRESTfulSDK::setNetType(uploadNetType::wifi);
}

TEST_F(UploadWireTest, OnlyWholeAnswersGrantChannels) {
  size_t n = 0;
  for (const char* text :
       {"", "{", "[]", "null", R"({"retcode": "x"})", R"({"channels": {"id": 1}})",
        R"({"channels": [1, null, {"id": 1e300, "offset": -1e300}]})",
        R"({"uploadeddatalen": 1e999, "channels": [{"id": 1, "offset": 524290}]})"}) {
    const std::string id = start("large");
    for (const size_t end = n + 3; n < end; ++n) {
      EXPECT_NE(request(n).url.find("method=createfile"), std::string::npos) << text;
      request(n).completion(0, "", text);
    }
    ASSERT_TRUE(
        base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
    EXPECT_NE(application_->end(id)->code, 0) << text;
  }
}

TEST_F(UploadWireTest, ChannelsThatAllEndWithoutTheFileAreAskedAnew) {
  const std::string id = start("large");
  const char* const grant = R"({"ukeyid": "k", "channels": [{"id": 1, "offset": 0}]})";
  for (size_t n = 0; n < 6; n += 2) {
    request(n).completion(0, "", grant);
    request(n + 1).completion(0, "", R"({"uploadstate": 3})");
  }
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, kUploadNoChannel);
}

TEST_F(UploadWireTest, AServerThatWantsOneBlockOnTwoChannelsGetsNoMore) {
  const std::string id = start("large");
  request(0).completion(
      0, "",
      R"({"ukeyid": "k", "channels": [{"id": 1, "offset": 0}, {"id": 2, "offset": 524288}]})");
  request(2);
  request(1).completion(0, "", R"({"channel": {"id": 1, "offset": 524288}})");
  ASSERT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, kUploadBadChannel);
}

TEST_F(UploadWireTest, AServerThatNeverMakesAFileOfTheBlocksGetsThemThreeTimes) {
  const std::string id = start("large");
  for (size_t n = 0; n < 9; n += 3) {
    request(n).completion(0, "", R"({"ukeyid": "k", "channels": [{"id": 1, "offset": 0}]})");
    request(n + 1).completion(0, "", R"({"channel": {"id": 1, "offset": 524288}})");
    request(n + 2).completion(0, "", R"({"uploadstate": 3})");
  }
  ASSERT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, kUploadNoChannel);
}

/// A server that was restarted refuses every block of the uploads that it had granted before.
TEST_F(UploadWireTest, AnUploadThatTheServerHasForgottenIsAnnouncedAnew) {
  const std::string id = start("large");
  size_t n = 0;
  // More often than a file may be announced in vain: each time a block gets through.
  for (int restart = 0; restart < 4; ++restart) {
    request(n++).completion(0, "", R"({"ukeyid": "k", "channels": [{"id": 1, "offset": 0}]})");
    request(n++).completion(0, "", R"({"channel": {"id": 1, "offset": 524288}})");
    for (int attempt = 0; attempt < 3; ++attempt) {
      request(n++).completion(0, "", R"({"retcode": 1013})");
    }
  }
  request(n).completion(0, "", R"({"uploadstate": 2})");
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  EXPECT_EQ(application_->end(id)->code, 0);
}

/// Runs the block in a program under a clock that jumps.
void simulate(const base::Block& block) {
  base::Simulation machine(1);
  machine.call(machine.start("phone"), block);
}

TEST_F(UploadWireTest, TheProgressFallsBackWhenTheServerHasLostTheFirstBlock) {
  simulate([this] {
    UploadTransport::setShared(wire_);
    const std::string id = start("large");
    const char* const grant =
        R"({"ukeyid": "k", "uploadeddatalen": 0, "channels": [{"id": 1, "offset": 0}]})";
    request(0).completion(0, "", grant);
    request(1).progress(524'288, 524'288);
    request(1).completion(0, "", R"({"channel": {"id": 1, "offset": 524288}})");
    for (size_t n = 2; n < 5; ++n) request(n).completion(0, "", R"({"retcode": 1013})");
    request(5).completion(0, "", grant);
    for (const int64_t sent : {100'000, 300'000}) {
      base::pause(base::Millis(210));
      request(6).progress(sent, 524'288);
    }
    request(6).completion(0, "", R"({"uploadstate": 2})");
    EXPECT_TRUE(
        base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
    EXPECT_EQ(application_->lastProgress().second, 300'000);
  });
}

TEST_F(UploadWireTest, TheBestAddressServesUntilTheLastAttempt) {
  xpRESTfulSDK::init({folder_.path().string()}, application_);
  xpRESTfulSDK::setIPConfig(R"({"ips": [{"apn": 1, "ip": "no"}, {"apn": "2", "ip": "no"},
                                        {"apn": "1", "ip": "10.0.0.1", "port": "8080"}]})",
                            "");
  start("large");
  for (size_t attempt = 0; attempt < 3; ++attempt) {
    const UploadRequest got = request(attempt);
    EXPECT_EQ(bareUrl(got.url), attempt < 2 ? "http://10.0.0.1:8080/fileup/zelvar"
                                            : "http://upload.test:81/fileup/zelvar");
    got.completion(20'028, "", "");
  }
  xpRESTfulSDK::setIPConfig("", "");
}

TEST(UploadAddress, OutlivesTheProcess) {
  const TempFolder folder;
  base::Simulation machine(1);
  const auto call = [&](const base::Block& block) {
    const auto program = machine.start("phone");
    machine.call(program, [&] {
      xpRESTfulSDK::init({folder.path().string()},
                         std::make_shared<FakeApplication>(std::map<std::string, std::string>()));
      block();
    });
    machine.kill(program);
  };
  call([] { xpRESTfulSDK::setIPConfig("{\"ips\": []}", ""); });
  call([] { EXPECT_EQ(xpRESTfulSDKPrv::shared()->getOptimumIP(), "{\"ips\": []}"); });
}

TEST(UploadChannels, OfManyThatAreGrantedAFewAreOpenAtATime) {
  constexpr size_t kGranted = 12;
  constexpr size_t kOpen = 8;
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  const auto wire = std::make_shared<Wire>();
  const auto run = [&](const base::Block& block) {
    machine.call(phone, block);
    machine.run();
  };
  run([&] {
    UploadTransport::setShared(wire);
    xpRESTfulSDK::init({}, std::make_shared<FakeApplication>(std::map<std::string, std::string>{
                               {"film", std::string(kGranted * kUploadBlockSize, 'x')}}));
    xpRESTfulSDK::startTask(xpRESTfulSDK::createXpUploadTask(
        {.descriptor = "film", .sha = std::vector<std::string>(kGranted, "aa")}));
  });
  std::vector<std::string> channels;
  for (int64_t i = 0; i < int64_t{kGranted}; ++i) {
    channels.push_back(
        upload::JsonObject().set("id", i + 1).set("offset", i * kUploadBlockSize).text());
  }
  channels.insert(channels.begin(), 1000, channels.front());  // of a server that is none of ours
  const std::string grant = upload::JsonObject()
                                .set("ukeyid", "k")
                                .setJson("channels", upload::jsonArray(channels))
                                .text();
  run([&] { wire->requests.at(0).completion(0, "", grant); });
  EXPECT_EQ(wire->requests.size(), 1 + kOpen);
  for (size_t n = 1; n <= kGranted; ++n) {
    run([&] { wire->requests.at(n).completion(0, "", R"({"uploadstate": 3})"); });
  }
  EXPECT_EQ(wire->requests.size(), 1 + kGranted + 1) << "and the file is announced once more";
}

TEST(UploadToolKit, TextsOfCodesAndOneLineRecords) {
  const struct {
    int32_t code;
    const char* text;
  } cases[] = {
      {0, ""},
      {10008, "(10008)通道数据异常"},
      {20007, "(20007)无法连接服务器"},
      {-1, "(-1)网络错误,请检查网络"},
      {99, "(99)网络错误,请检查网络"},
      {100, "(100)业务错误"},
      {20028, "(20028)业务错误"},
  };
  for (const auto& [code, text] : cases) EXPECT_EQ(xpToolKit::getErrInfo(code), text);
  EXPECT_EQ(xpToolKit::stripSpace("a b,c\td\r\n"), "a_b_c_d__");
  EXPECT_EQ(xpToolKit::maskKeys(R"(x{"ukeyid": "abc", "a":1,"uploadkey":"d"}{"ukeyid": "cut)"),
            R"(x{"ukeyid": "***", "a":1,"uploadkey":"***"}{"ukeyid": "***)");
}

TEST(UploadAddress, AsANumberWithTheFirstByteLowest) {
  EXPECT_EQ(vltToken("1.2.3.4"), "67305985");
  EXPECT_EQ(vltToken("upload.test"), "4294967295");
}

TEST(UploadProgress, AveragesAndNeverGoesBack) {
  simulate([] {
    xpProgressInfo progress(1'000'000);
    EXPECT_FALSE(progress.updateProgress(0, 1000, 500'000)) << "the first sample is 0";
    EXPECT_FALSE(progress.updateProgress(0, 400'000, 500'000)) << "too soon";
    EXPECT_EQ(progress.uploadSize(), 400'000);
    progress.updateProgress(0, 300'000, 500'000);
    EXPECT_EQ(progress.uploadSize(), 400'000);
    progress.updateProgress(0);
    EXPECT_EQ(progress.uploadSize(), 500'000) << "the whole block counts";
    progress.setUploadedSize(900'000);
    base::pause(base::Millis(210));
    const auto figures = progress.updateProgress(500'000, 400'000, 500'000);
    ASSERT_TRUE(figures);
    EXPECT_EQ(figures->uploaded, 1'000'000);
    const auto h = static_cast<double>(figures->speed);
    const double extra = 0.6 * h * h / (0.6 * h + 2'097'152);
    EXPECT_NEAR(static_cast<double>(figures->exSpeed), extra * 0.975, extra * 0.016 + 1);
  });
}

TEST_F(UploadWireTest, AFileThatChangedSinceItWasHashedIsNotSent) {
  struct Shrunk final : FakeApplication {
    using FakeApplication::FakeApplication;
    struct File final : xpRESTfulFile {
      bool openFile() override { return true; }
      bool closeFile() override { return true; }
      bool readFile(char*, uint64_t& length, int64_t) override { return (length = 5) > 0; }
      int64_t getFileLength() override { return 10; }
    };
    std::unique_ptr<xpRESTfulFile> createFile(const std::string&) override {
      return std::make_unique<File>();
    }
  };
  const auto application = std::make_shared<Shrunk>(std::map<std::string, std::string>());
  xpRESTfulSDK::init({}, application);
  // With one digest the read is short; with two the length does not fit the list.
  for (const size_t blocks : {1, 2}) {
    const std::string id = xpRESTfulSDK::createXpUploadTask(
        {.descriptor = "file", .sha = std::vector<std::string>(blocks, "aa")});
    xpRESTfulSDK::startTask(id);
    ASSERT_TRUE(base::wait([&] { return application->end(id).has_value(); }, base::Millis(10'000)));
    EXPECT_EQ(application->end(id)->code, kUploadReadFailed);
  }
  std::lock_guard lock(wire_->mutex);
  EXPECT_TRUE(wire_->requests.empty());
}

}  // namespace
