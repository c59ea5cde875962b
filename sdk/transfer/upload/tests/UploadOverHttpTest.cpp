#include <gtest/gtest.h>

#include "base/RandomSource.h"
#include "base/Text.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "sdk/transfer/upload/testing/FakeApplication.h"
#include "sdk/transfer/upload/xpMultiCurlWrapper.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"
#include "service/common/testing/FaultQueue.h"
#include "service/content/Content.h"

namespace {

using Response = std::optional<base::HttpResponse>;

/// Takes the place of some answers. Without a response the connection breaks.
struct Fault {
  std::string method;
  std::function<Response(const base::HttpRequest& request)> answer;
  int times = 1;
};

Response lose(const base::HttpRequest&) {
  return std::nullopt;
}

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

  Response answer(const base::HttpRequest& request) {
    if (request.path() == "/zelvar") {
      ++reports_;
      return base::HttpResponse{};
    }
    const std::string method = request.query("method");
    if (method == "upload") ++blocks_;
    const auto fault = faults_.take([&](const Fault& each) { return each.method == method; });
    return fault ? fault->answer(request) : content_.answer(request);
  }
  auto late(base::Millis time) {
    return [this, time](const base::HttpRequest& request) {
      base::pause(time);
      return content_.answer(request);
    };
  }

  const std::string film_ = base::random().bytes(20 << 20);
  const std::shared_ptr<FakeApplication> application_ =
      std::make_shared<FakeApplication>(std::map<std::string, std::string>{{"film", film_}});
  std::vector<std::string> sha_;
  const base::testing::TempFolder folder_;
  service::Content content_{folder_.path(), rights()};
  std::atomic<int> blocks_ = 0;  // that have reached the server
  std::atomic<int> reports_ = 0;
  service::FaultQueue<Fault> faults_;
  const base::HttpServer server_{[this](const auto& request, auto&) { return answer(request); }};
};

TEST_F(UploadOverHttpTest, AFilmArrivesWholeThroughLostConnections) {
  faults_.add({"upload", lose});
  faults_.add({"upload", [this](const auto& request) {
                 content_.answer(request);
                 return lose(request);
               }});
  faults_.add({"createfile", [](const auto&) { return base::HttpResponse{502, {}, "<html>"}; }});
  faults_.add({"upload", late(base::Millis(250)), 9});
  const auto end = upload();
  EXPECT_EQ(end.finishes, 1);
  EXPECT_EQ(end.code, 0);
  EXPECT_TRUE(content_.read(*base::fromHex(sha_.back())) == film_);
  EXPECT_EQ(application_->lastProgress().first, 20 << 20);
  EXPECT_TRUE(base::wait([&] { return reports_ == 1; }, base::Millis(10'000)));

  EXPECT_EQ(upload().code, 0) << "the second time it is there already";
}

TEST_F(UploadOverHttpTest, FailuresKeepTheirCodes) {
  const auto refuse = [](const auto&) {
    return base::HttpResponse{.body = R"({"retcode": 1053})"};
  };
  faults_.add({"createfile", refuse, 3});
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
  faults_.add({"upload", late(base::Millis(300)), 1000});
  const std::string id = xpRESTfulSDK::createXpUploadTask(
      {.uin = 7, .descriptor = "film", .checkKey = "01", .sha = sha_, .serverIP = "127.0.0.1"});
  xpRESTfulSDK::startTask(id);
  EXPECT_TRUE(base::wait([&] { return blocks_ > 0; }, base::Millis(10'000)));
  xpRESTfulSDK::stopTask(id);
  xpRESTfulSDK::stopTask(id);
  EXPECT_TRUE(base::wait([&] { return application_->end(id).has_value(); }, base::Millis(10'000)));
  faults_.clear();
  EXPECT_EQ(upload().code, 0) << "later it goes on";
  EXPECT_EQ(application_->end(id)->cancels, 1);
  EXPECT_EQ(application_->end(id)->finishes, 0);
}

}  // namespace
