#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

#include "base/Log.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/net/CurlTransport.h"
#include "platform/net/testing/TlsServer.h"
#include "sdk/transfer/download/DownloadErrors.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"

namespace {

namespace files = platform::files;
using base::Connection;
using platform::testing::runUntil;

class PhoneFolder : public ::testing::Test {
 protected:
  PhoneFolder() { platform::setRootFolder(QString::fromStdString(folder_.path().string())); }
  const base::testing::TempFolder folder_;
};

class DownloadCacheTest : public PhoneFolder {};

TEST_F(DownloadCacheTest, NamesStayInsideTheirFolder) {
  DownloadKeyCache& keys = DownloadKeyCache::sharedInstanceForImage();
  const struct {
    const char* key;
    const char* name;
  } cases[] = {
      {"k1", "k1"},
      {"a b%c.jpg", "a b%c.jpg"},
      {"../../etc/passwd", "..%2F..%2Fetc%2Fpasswd"},
      {"..", "%2E%2E"},
  };
  for (const auto& [key, name] : cases) {
    EXPECT_EQ(keys.cacheFile(key), platform::cachesFolder() + "/Download/Image/" + name);
  }
  DownloadCache& urls = DownloadCache::sharedInstance();
  EXPECT_EQ(urls.cacheKey("http://a.test/p?q=1"), urls.cacheKey("https://10.0.0.1:80/p?q=1"));
  EXPECT_NE(urls.cacheKey("http://a.test/p?q=1"), urls.cacheKey("http://a.test/p?q=2"));
}

TEST_F(DownloadCacheTest, KeepsReplacesAndClears) {
  DownloadKeyCache& cache = DownloadKeyCache::sharedInstance();
  EXPECT_TRUE(cache.cacheData("old", "k"));
  ASSERT_TRUE(files::replace(cache.tempFile("k"), "new"));
  EXPECT_TRUE(cache.cacheFile(cache.tempFile("k"), "k"));
  EXPECT_EQ(cache.cacheForURL("k"), "new");
  EXPECT_FALSE(cache.cacheFile(cache.tempFile("k"), "k")) << "there is no partial file any more";
  EXPECT_EQ(cache.cacheForURL("k"), "new") << "the old file survives";
  EXPECT_TRUE(cache.copyCacheFromURL("k", "k2"));
  EXPECT_EQ(cache.sizeOfCache(), 6);

  EXPECT_FALSE(cache.cacheData("x", QStringLiteral(""))) << "no name is not the whole section";
  cache.clearCacheForURL(QStringLiteral(""));
  EXPECT_TRUE(cache.hasCachedForURL("k"));
  DownloadKeyCache::sharedInstanceForImage().clearAllCache();
  EXPECT_TRUE(cache.hasCachedForURL("k"));
  cache.clearAllCache();
  EXPECT_TRUE(cache.fileForURL("k").isNull());
}

class StrategyTest : public PhoneFolder {
 protected:
  /// Type and address of the next choice, as in "2 10.0.0.1:80".
  QString next(const char* url = "http://cdn.zelvar.test/f") {
    last_ = last_ ? manager_.getStrategyWithPrevResult(last_) : manager_.getStrategyWithUrl(url);
    return QString::number(last_->selStrategyType) + ' ' + last_->address();
  }
  void fail() { manager_.updateInvalidStrategy(last_); }

  TZDownloadStrategyManager manager_;
  TZDownloadStrategyResultPtr last_;
};

TEST_F(StrategyTest, FallsFromTheBestToTheHostAndBeginsAnew) {
  manager_.setCarrierType([] { return 4; });
  manager_.setDownloadDirectIP(
      R"({"^cdn\\.": [{"ip": "10.0.0.1", "port": "80", "apn": 2}, {"ip": "10.0.0.9", "apn": "1"}]})");
  manager_.setDownloadBackupIP(R"({"^cdn\\.": [{"ip": "10.0.0.2", "port": "81", "apn": 4}]})");
  for (const char* expected : {"2 10.0.0.1:80", "3 10.0.0.2:81", "4 ", "2 10.0.0.1:80"}) {
    EXPECT_EQ(next(), expected);
    fail();
  }
  last_ = nullptr;
  EXPECT_EQ(next(), "3 10.0.0.2:81") << "the first address has just failed again";
  manager_.updateValidStrategy(last_);
  const auto running = last_;
  last_ = nullptr;
  EXPECT_EQ(next(), "1 10.0.0.2:81") << "what worked comes first";
  last_->ipItem->ip = "changed";
  EXPECT_EQ(running->ip(), "10.0.0.2") << "a running download keeps its own record";
  last_ = nullptr;
  EXPECT_EQ(next("http://elsewhere.test/"), "4 ");

  EXPECT_TRUE(manager_.archiveStrategy());
  TZDownloadStrategyManager again;
  again.setCarrierType([] { return 4; });
  again.setDownloadDirectIP(R"({"^cdn\\.": []})");
  EXPECT_EQ(again.getStrategyWithUrl("http://cdn.zelvar.test/")->selStrategyType, kStrategyDomain)
      << "a pattern needs an address";
  again.setDownloadDirectIP(R"({"^cdn\\.": [{"ip": "10.0.0.5", "port": "80"}]})");
  EXPECT_EQ(again.getStrategyWithUrl("http://cdn.zelvar.test/")->address(), "10.0.0.2:81");
  again.updateIpConfig();
  EXPECT_EQ(again.getStrategyWithUrl("http://cdn.zelvar.test/")->selStrategyType, kStrategyDomain);
}

TEST_F(StrategyTest, BrokenListsAndFilesLeaveTheHost) {
  for (const char* json : {"", "[]", R"({"a": 1})", R"({"zelvar": [{"ip": "1.1.1.1"}, "x"]})"}) {
    manager_.setDownloadDirectIP(json);
    last_ = nullptr;
    EXPECT_EQ(next(), "4 ") << json;
  }
  ASSERT_TRUE(files::replace(TZDownloadStrategyManager::getCacheFile(), "no archive"));
  const TZDownloadStrategyManager fresh;
  EXPECT_FALSE(files::exists(TZDownloadStrategyManager::getCacheFile()));
}

/// A server that answers what the test tells it.
class DownloadTest : public PhoneFolder {
 protected:
  struct End {
    QVariant result;
    platform::Error error;
    QString ip;
    int count = 0;
  };

  DownloadTest() {
    base::setLogHook([](const base::LogLine&) {});
  }
  ~DownloadTest() override { base::setLogHook(nullptr); }

  QString url() const { return QString::fromStdString(server_.url("/film")); }

  DownloadSDK::Completion into(End& end) {
    return [&end](const QVariant& result, const QString&, const platform::Error& error,
                  const QString& ip) {
      end = {result, error, ip, end.count + 1};
    };
  }

  End fetch(const QString& key = QStringLiteral("film")) {
    End end;
    sdk_->requestWithURL(url(), key, header_, nullptr, into(end));
    EXPECT_TRUE(runUntil([&] { return end.count > 0; }));
    return end;
  }

  void havePartial(const QByteArray& bytes) {
    ASSERT_TRUE(files::replace(DownloadKeyCache::sharedInstance().tempFile("film"), bytes));
  }

  /// May be replaced while the server still works on an older one.
  class Answer {
   public:
    using Function = std::function<std::optional<base::HttpResponse>(int request)>;
    void operator=(Function function) {
      std::lock_guard lock(mutex_);
      function_.swap(function);
    }
    std::optional<base::HttpResponse> operator()(int request) const {
      std::unique_lock lock(mutex_);
      const Function function = function_;
      lock.unlock();
      return function(request);
    }

   private:
    mutable std::mutex mutex_;
    Function function_;
  };

  Answer answer_;
  std::atomic<int> requests_ = 0;
  const base::HttpServer server_{
      [this](const base::HttpRequest&, Connection&) { return answer_(requests_++); }};
  DownloadHeaderProvider header_;
  const std::shared_ptr<DownloadSDK> sdk_ = std::make_shared<DownloadSDK>();
};

TEST_F(DownloadTest, ContinuesAPartialFileOnlyWhereTheAnswerFits) {
  using Headers = base::HttpHeaders;
  const struct {
    const char* partial;
    base::HttpResponse answer;
    QByteArray file;  // null when it fails
    QByteArray left;  // for the next attempt
  } cases[] = {
      {"", {200, {}, "0123456789"}, "0123456789", {}},
      {"0123", {200, {}, "abc"}, "abc", {}},
      {"0123", {206, Headers{{"Content-Range", "bytes 4-9/10"}}, "456789"}, "0123456789", {}},
      {"0123", {206, Headers{{"Content-Range", "bytes 2-9/10"}}, "23456789"}, "0123456789", {}},
      {"0123", {206, Headers{{"Content-Range", "bytes 5-9/10"}}, "56789"}, {}, ""},
      {"0123", {206, Headers{{"Content-Range", "bytes what"}}, "456789"}, {}, ""},
      {"0123", {206, Headers{{"Content-Range", "bytes 4-6/10"}}, "456"}, {}, "0123456"},
      {"0123", {416, Headers{{"Content-Range", "bytes */4"}}, "no"}, "0123", {}},
      {"0123", {416, Headers{{"Content-Range", "bytes */9"}}, "no"}, {}, ""},
      {"0123", {500, {}, "<html>"}, {}, "0123"},
  };
  for (const auto& [partial, answer, file, left] : cases) {
    SCOPED_TRACE(answer.body + " after " + partial);
    answer_ = [&, partial = partial, answer = answer](int) {
      havePartial(partial);
      return answer;
    };
    const End end = fetch();
    EXPECT_EQ(bool(end.error), file.isNull());
    if (!file.isNull()) {
      EXPECT_EQ(files::read(end.result.toString()), file);
    } else {
      EXPECT_EQ(files::read(DownloadKeyCache::sharedInstance().tempFile("film")), left);
    }
  }
}

TEST_F(DownloadTest, AFileWithoutContentArrivesThoughItHasNoRange) {
  answer_ = [](int) {
    return base::HttpResponse{416, base::HttpHeaders{{"Content-Range", "bytes */0"}}, "no"};
  };
  const End end = fetch();
  EXPECT_FALSE(end.error);
  EXPECT_EQ(files::read(end.result.toString()), "");
}

TEST_F(DownloadTest, ServersRefuseInTheirHeaders) {
  const struct {
    base::HttpHeaders headers;
    const char* domain;
    int code;
  } cases[] = {
      {{{"X-ErrNo", "-5001"}}, "X-ErrNo", -5001},
      {{{"X-ErrNo", "0"}, {"User-ReturnCode", "7"}}, "User-ReturnCode", 7},
      {{}, "download.error", kDownloadBadAnswer},
  };
  for (const auto& [headers, domain, code] : cases) {
    requests_ = 0;
    answer_ = [headers = headers](int) { return base::HttpResponse{403, headers, "secret page"}; };
    const End end = fetch();
    EXPECT_EQ(end.error.domain, domain);
    EXPECT_EQ(end.error.code, code);
    EXPECT_EQ(requests_, 3) << "three attempts";
  }
  End end;
  sdk_->requestWithURL("ftp://a/b", "k", nullptr, nullptr, into(end));
  EXPECT_TRUE(runUntil([&] { return end.count > 0; }));
  EXPECT_EQ(end.error.code, kDownloadBadUrl);
  EXPECT_EQ(end.ip, "invalid IP");
}

TEST_F(DownloadTest, TheLogDoesNotOpenTheFile) {
  std::mutex mutex;
  std::string log;
  base::setLogHook([&](const base::LogLine& line) {
    std::lock_guard lock(mutex);
    log += line.text;
  });
  answer_ = [](int) { return base::HttpResponse{403, {}, ""}; };
  End end;
  sdk_->requestWithURL(url() + "/proof?seal=secret", "film", nullptr, nullptr, into(end));
  EXPECT_TRUE(runUntil([&] { return end.count > 0; }));
  base::setLogHook([](const base::LogLine&) {});
  EXPECT_NE(log.find(url().toStdString()), std::string::npos);
  EXPECT_EQ(log.find("proof"), std::string::npos);
  EXPECT_EQ(log.find("secret"), std::string::npos);
}

TEST_F(DownloadTest, CallersOfOneKeyShareAndOnlyTheLastMayCancel) {
  const base::Signal go;
  answer_ = [go](int) {
    go.wait();
    return base::HttpResponse{200, {}, "shared"};
  };
  End ends[3];
  int64_t progress = 0;
  sdk_->requestWithURL(url(), "film", nullptr, nullptr, into(ends[0]));
  sdk_->requestWithURL(
      url(), "film", nullptr,
      [&](const auto&, const auto&, int64_t soFar, int64_t, const auto&) { progress = soFar; },
      into(ends[1]));
  const auto other = std::make_shared<DownloadSDK>();
  EXPECT_TRUE(runUntil([&] { return requests_ == 1; }));
  other->requestWithURL(url(), "film", nullptr, nullptr, into(ends[2]));
  // An engine takes its requests in their order: when the second is under way, the first waits.
  End behind;
  other->requestWithURL(url(), "behind", nullptr, nullptr, into(behind));
  EXPECT_TRUE(runUntil([&] { return requests_ == 2; }));
  sdk_->cancelRequestWithKey("film");
  go.raise();
  EXPECT_TRUE(
      runUntil([&] { return ends[0].count && ends[1].count && ends[2].count && behind.count; }));
  for (const End& end : ends) EXPECT_EQ(files::read(end.result.toString()), "shared");
  EXPECT_EQ(progress, 6);
  EXPECT_EQ(requests_, 2);

  const base::Signal never;
  answer_ = [never](int) {
    never.wait();
    return std::nullopt;
  };
  End cancelled;
  sdk_->requestWithURL(url(), "film", nullptr, nullptr, into(cancelled));
  EXPECT_TRUE(runUntil([&] { return requests_ == 3; }));
  End waiting;
  other->requestWithURL(url(), "film", nullptr, nullptr, into(waiting));
  other->cancelRequestWithKey("film");
  EXPECT_TRUE(runUntil([&] { return waiting.count > 0; }))
      << "although another engine still writes";
  sdk_->cancelRequestWithKey("film");
  EXPECT_TRUE(runUntil([&] { return cancelled.count > 0; }));
  EXPECT_EQ(cancelled.error.code, platform::httpCancelled);
  EXPECT_EQ(requests_, 3) << "a cancelled download is not tried again";

  const base::Signal late;
  answer_ = [late](int) {
    late.wait();
    return base::HttpResponse{200, {}, "again"};
  };
  End again;
  sdk_->requestWithURL(url(), "film", nullptr, nullptr, into(again));
  sdk_->cancelRequestWithKey("film");
  End restarted;
  sdk_->requestWithURL(url(), "film", nullptr, nullptr, into(restarted));
  late.raise();
  EXPECT_TRUE(runUntil([&] { return again.count && restarted.count; }));
  EXPECT_EQ(again.error.code, platform::httpCancelled);
  EXPECT_EQ(files::read(restarted.result.toString()), "again") << "it joined what was ending";
  never.raise();
}

TEST_F(DownloadTest, AFileThatCannotBeKeptIsNoSuccess) {
  answer_ = [&](int) { return base::HttpResponse{200, {}, "new"}; };
  files::remove(DownloadKeyCache::sharedInstance().cachePath());
  ASSERT_TRUE(files::replace(platform::cachesFolder() + "/Download/All", "no folder"));
  const End end = fetch();
  EXPECT_EQ(end.error.code, kDownloadNotStored);
  EXPECT_FALSE(end.result.isValid());
}

TEST_F(DownloadTest, ResultsBecomePictures) {
  QByteArray png;
  QBuffer buffer(&png);
  buffer.open(QIODevice::WriteOnly);
  QImage(3, 2, QImage::Format_RGB32).save(&buffer, "PNG");
  const auto inCache = std::make_shared<ImageCacheResponseOperation>();
  std::shared_ptr<DownloadResponseOperation> operation;
  const auto decode = [&](const QByteArray& body) {
    answer_ = [body](int) { return base::HttpResponse{200, {}, body.toStdString()}; };
    End end;
    sdk_->requestWithURL(
        {.url = url(), .key = "picture", .operation = operation, .completion = into(end)});
    EXPECT_TRUE(runUntil([&] { return end.count > 0; }));
    return end;
  };
  const DownloadKeyCache& cache = DownloadKeyCache::sharedInstanceForImage();
  operation = std::make_shared<ImageDecodeResponseOperation>(inCache);
  EXPECT_EQ(decode(png).result.value<QImage>().size(), QSize(3, 2));
  EXPECT_EQ(cache.cacheForURL("picture"), png);
  EXPECT_EQ(decode("no picture").error.code, kDownloadNotDecoded);

  operation = std::make_shared<WebpDecodeResponseOperation>(inCache);
  const auto webp = QByteArray::fromBase64("UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA==");
  EXPECT_EQ(decode(webp).result.value<QImage>().size(), QSize(1, 1));
  EXPECT_FALSE(cache.hasCachedForURL("picture"));
  for (const QByteArray& other : {png, webp.first(20)}) {
    EXPECT_EQ(files::read(decode(other).result.toString()), other);
  }
}

TEST_F(DownloadTest, AnAttemptCanAskForTheRestItself) {
  const base::HttpServer server([](const base::HttpRequest& request, Connection&) {
    const bool isPart = request.header("Range") == "bytes=4-";
    return isPart ? base::HttpResponse{206, {{"Content-Range", "bytes 4-9/10"}}, "456789"}
                  : base::HttpResponse{200, {}, "anew"};
  });
  const QString file = DownloadKeyCache::sharedInstance().tempFile("film");
  for (const bool asksForRest : {true, false}) {
    havePartial("0123");
    std::optional<platform::Error> end;
    std::make_shared<DownloadRequestOperation>(
        DownloadRequestOperation::Attempt{.url = QString::fromStdString(server.url("/film")),
                                          .targetFile = file,
                                          .asksForRest = asksForRest})
        ->start(nullptr, [&](const platform::Error& error) { end = error; });
    EXPECT_TRUE(runUntil([&] { return end.has_value(); }));
    EXPECT_EQ(files::read(file), asksForRest ? "0123456789" : "anew");
  }
}

TEST_F(DownloadTest, AChosenAddressKeepsTheCertificateOfTheName) {
  const platform::testing::TlsServer server("files.zelvar.test", [](const std::string& head) {
    return base::HttpResponse{200, {}, head.substr(0, head.find('\r'))};
  });
  platform::HttpClient::setSharedTransport(std::make_shared<platform::CurlTransport>(
      platform::CurlTransport::Options{QString::fromStdString(server.authorityFile().string())}));
  const auto& addresses = TZDownloadStrategyManager::shareInstance();
  addresses->setDownloadDirectIP(
      // The pattern is new in each round, so that nothing is remembered of it.
      QStringLiteral(R"({"zelvar|%1": [{"ip": "127.0.0.1", "port": "%1"}]})").arg(server.port()));
  End good;
  End bad;
  sdk_->requestWithURL("https://files.zelvar.test/film", "a", nullptr, nullptr, into(good));
  sdk_->requestWithURL("https://other.zelvar.test/film", "b", nullptr, nullptr, into(bad));
  EXPECT_TRUE(runUntil([&] { return good.count && bad.count; }));
  EXPECT_EQ(files::read(good.result.toString()), "GET /film HTTP/1.1");
  EXPECT_EQ(good.ip, "127.0.0.1");
  EXPECT_TRUE(bad.error);
  addresses->setDownloadDirectIP({});
  platform::HttpClient::setSharedTransport(nullptr);
}

TEST_F(DownloadTest, SurvivesAClearedCacheBeforeItsFirstByte) {
  const base::Signal cleared;
  answer_ = [cleared](int) {
    cleared.wait(base::Millis(20'000));
    return base::HttpResponse{200, {}, "bytes"};
  };
  End end;
  sdk_->requestWithURL(url(), QStringLiteral("film"), header_, nullptr, into(end));
  ASSERT_TRUE(runUntil([&] { return requests_ > 0; }));
  DownloadKeyCache::sharedInstance().clearAllCache();
  cleared.raise();
  ASSERT_TRUE(runUntil([&] { return end.count > 0; }));
  EXPECT_FALSE(end.error);
  EXPECT_EQ(DownloadKeyCache::sharedInstance().cacheForURL("film"), "bytes");
}

}  // namespace
