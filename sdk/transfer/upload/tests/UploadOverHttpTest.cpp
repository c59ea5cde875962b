#include <gtest/gtest.h>

#include "base/RandomSource.h"
#include "base/Text.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "sdk/transfer/upload/testing/FakeApplication.h"
#include "sdk/transfer/upload/xpMultiCurlWrapper.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"
#include "service/content/Content.h"
#include "service/content/ContentFaults.h"

namespace {

using service::ContentFault;

class UploadOverHttpTest : public ::testing::Test {
 protected:
  UploadOverHttpTest() {
    UploadTransport::setShared(std::make_shared<xpMultiCurlWrapper>());
    xpRESTfulSDK::init({}, application_);
    const std::string host = "127.0.0.1:" + std::to_string(server_.port());
    xpRESTfulSDK::setHosts(host, host);
    for (const auto& digest : xpRESTfulSDK::calcSHA("film")) sha_.push_back(base::toHex(digest));
  }

  FakeApplication::End upload() {
    const std::string id = xpRESTfulSDK::createXpUploadTask({.uin = 7,
                                                             .descriptor = "film",
                                                             .checkKey = "01",
                                                             .sha = sha_,
                                                             .serverIP = "127.0.0.1",
                                                             .newVlt = true});
    xpRESTfulSDK::startTask(id);
    EXPECT_TRUE(
        base::wait([&] { return application_->end(id).has_value(); }, base::Millis(60'000)));
    return application_->end(id).value_or(FakeApplication::End{});
  }

  service::ContentRights rights() {
    return {.upload = [this](const std::string&) -> std::optional<service::Upload> {
              return service::Upload{7, *base::fromHex(sha_.back()),
                                     static_cast<int64_t>(film_.size())};
            },
            .finishUpload = [](const std::string&, std::string_view) { return true; }};
  }

  const std::string film_ = base::random().bytes(20 << 20);
  const std::shared_ptr<FakeApplication> application_ =
      std::make_shared<FakeApplication>(std::map<std::string, std::string>{{"film", film_}});
  std::vector<std::string> sha_;
  const base::testing::TempFolder folder_;
  service::Content content_{folder_.path(), rights()};
  std::atomic<int> blocks_ = 0;  // that have reached the server
  std::atomic<int> reports_ = 0;
  const base::HttpServer server_{[this](const base::HttpRequest& request, base::Connection& peer) {
    if (request.query("method") == "upload") ++blocks_;
    if (request.path() == "/zelvar") {
      ++reports_;
      return std::optional(base::HttpResponse{});
    }
    return content_.answer(request, peer);
  }};
};

TEST_F(UploadOverHttpTest, AFilmArrivesWholeThroughLostConnections) {
  content_.faults().add({.kind = ContentFault::Kind::dropBefore, .target = "method=upload"});
  content_.faults().add({.kind = ContentFault::Kind::dropAfter, .target = "method=upload"});
  content_.faults().add({.kind = ContentFault::Kind::status, .value = 502, .target = "createfile"});
  content_.faults().add(
      {.kind = ContentFault::Kind::late, .value = 250, .times = 9, .target = "method=upload"});
  const auto end = upload();
  EXPECT_EQ(end.finishes, 1);
  EXPECT_EQ(end.code, 0);
  EXPECT_TRUE(content_.read(*base::fromHex(sha_.back())) == film_);
  EXPECT_EQ(application_->lastProgress().first, 20 << 20);
  EXPECT_TRUE(base::wait([&] { return reports_ == 1; }, base::Millis(10'000)));

  EXPECT_EQ(upload().code, 0) << "the second time it is there already";
}

TEST_F(UploadOverHttpTest, FailuresKeepTheirCodes) {
  content_.faults().add(
      {.kind = ContentFault::Kind::retcode, .value = 1053, .times = 3, .target = "createfile"});
  EXPECT_EQ(upload().code, 1053);
  xpRESTfulSDK::setHosts("127.0.0.1:1", "");
  EXPECT_EQ(upload().code, 20'007);
}

TEST_F(UploadOverHttpTest, AKeyIsMaskedAlsoWhenItComesInPieces) {
  std::string key;
  for (int i = 0; i < 5000; ++i) key += "s3cret";  // more than the library reads at once
  const base::HttpServer server([&](const auto&, const auto&) {
    return base::HttpResponse{.body = R"({"retcode": 5, "ukeyid": ")" + key + "\"}"};
  });
  xpRESTfulSDK::setHosts("127.0.0.1:" + std::to_string(server.port()), "");
  EXPECT_EQ(upload().code, 5);
  EXPECT_NE(application_->log().find("***"), std::string::npos);
  EXPECT_EQ(application_->log().find("s3cret"), std::string::npos);
}

TEST_F(UploadOverHttpTest, StoppedItIsCancelledAndNothingElse) {
  content_.faults().add(
      {.kind = ContentFault::Kind::late, .value = 300, .times = 1000, .target = "method=upload"});
  const std::string id = xpRESTfulSDK::createXpUploadTask(
      {.uin = 7, .descriptor = "film", .checkKey = "01", .sha = sha_, .serverIP = "127.0.0.1"});
  xpRESTfulSDK::startTask(id);
  EXPECT_TRUE(base::wait([&] { return blocks_ > 0; }, base::Millis(10'000)));
  xpRESTfulSDK::stopTask(id);
  xpRESTfulSDK::stopTask(id);
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  content_.faults().clear();
  EXPECT_EQ(upload().code, 0) << "later it goes on";
  EXPECT_EQ(application_->end(id)->cancels, 1);
  EXPECT_EQ(application_->end(id)->finishes, 0);
}

}  // namespace
