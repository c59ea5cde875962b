#include "platform/net/HttpClient.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/Inflate.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "platform/net/CurlTransport.h"
#include "platform/net/NetworkFacts.h"
#include "platform/net/testing/TlsServer.h"

namespace platform {
namespace {

using base::Connection;

/// Everything that one request told, in its order.
struct Told {
  HttpResponse response;
  QByteArray body;
  Error error;
  int responses = 0;
  int ends = 0;
  int64_t sent = 0;
  bool afterEnd = false;
  base::Signal ended;

  HttpEvents events() {
    return {[this](const HttpResponse& head) {
              response = head;
              ++responses;
              afterEnd |= ends > 0;
            },
            [this](const QByteArray& piece) {
              body += piece;
              afterEnd |= ends > 0 || responses == 0;
            },
            [this](int64_t bytes, int64_t) { sent = bytes; },
            [this](const Error& why) {
              error = why;
              ++ends;
              ended.raise();
            }};
  }
};

std::string bytesOf(size_t size) {
  std::string bytes(size, '\0');
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(i * 31 + i / 251);
  return bytes;
}

/// Answers by path; shows each request that it got.
class HttpClientTest : public ::testing::Test {
 protected:
  std::optional<base::HttpResponse> answer(const base::HttpRequest& request, Connection& peer) {
    {
      std::lock_guard lock(mutex_);
      last_ = request;
    }
    const std::string path = request.path();
    if (path == "/echo") return base::HttpResponse{200, {{"X-Empty", ""}}, request.body};
    if (path == "/status") return base::HttpResponse{503, {}, "busy"};
    if (path == "/moved") return base::HttpResponse{302, {{"Location", "/echo?there"}}, "ignored"};
    if (path == "/circle") return base::HttpResponse{302, {{"Location", "/circle"}}, ""};
    if (path == "/range") {
      return base::HttpResponse{206, {{"Content-Range", "bytes 4-7/8"}}, "tail"};
    }
    if (path == "/packed") {
      return base::HttpResponse{200,
                                {{"Content-Encoding", "gzip"}},
                                base::deflate(std::string(1 << 20, 'z'), base::Packing::gzip)};
    }
    if (path == "/large") return base::HttpResponse{200, {}, bytesOf(32 << 20)};
    if (path == "/cut") {
      peer.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nonly this");
    } else if (path == "/silent") {
      peer.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nand then");
      peer.readSome();  // until the client gives up
    } else if (path == "/slow") {
      peer.write("HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\n");
      for (int i = 0; i < 8; ++i) {
        base::pause(base::Millis(300));
        peer.write("s");
      }
    }
    return std::nullopt;
  }

  HttpRequest to(const std::string& path) const {
    HttpRequest request;
    request.url = QString::fromStdString(server_.url(path));
    request.silence = base::Millis(20'000);
    return request;
  }

  std::unique_ptr<Told> run(const HttpRequest& request) {
    auto told = std::make_unique<Told>();
    client_.start(request, told->events(), queue_);
    EXPECT_TRUE(told->ended.wait(base::Millis(30'000))) << request.url.toStdString();
    queue_.sync([] {});
    EXPECT_EQ(told->ends, 1);
    EXPECT_FALSE(told->afterEnd);
    return told;
  }

  base::HttpRequest last() {
    std::lock_guard lock(mutex_);
    return last_;
  }

  std::mutex mutex_;
  base::HttpRequest last_;
  base::HttpServer server_{
      [this](const base::HttpRequest& request, Connection& peer) { return answer(request, peer); }};
  const HttpClient client_{std::make_shared<CurlTransport>()};
  const Queue queue_{QStringLiteral("receiver")};
};

TEST_F(HttpClientTest, EveryFailureHasItsNumberAndIsToldOnce) {
  const auto unused = std::make_unique<base::LoopbackServer>([](Connection&) {});
  const std::string refused = "http://127.0.0.2:" + std::to_string(unused->port()) + "/";
  HttpRequest silent = to("/silent");
  silent.silence = base::Millis(150);
  HttpRequest brokenHeader = to("/echo");
  brokenHeader.headers = {{"X-Name", "a\r\nX-Other: b"}};
  HttpRequest missingFile = to("/echo");
  missingFile.bodyFile = QStringLiteral("/nowhere/at/all");
  const auto plain = [](const std::string& url) {
    HttpRequest request;
    request.url = QString::fromStdString(url);
    return request;
  };
  const struct {
    HttpRequest request;
    int code;
  } cases[] = {
      {plain("http://"), httpBadUrl},
      {plain(""), httpBadUrl},
      {plain("http://a b/"), httpBadUrl},
      {plain("gopher://127.0.0.1/"), httpBadScheme},
      {plain("http://nobody.invalid/"), httpHostNotFound},
      {plain(refused), httpRefused},
      {to("/circle"), httpTooManyRedirects},
      {to("/cut"), httpConnectionLost},
      {to("/nothing"), httpConnectionLost},
      {silent, httpTimedOut},
      {brokenHeader, httpUnknown},
      {missingFile, httpUnknown},
  };
  for (const auto& [request, code] : cases) {
    const auto told = run(request);
    EXPECT_EQ(told->error.domain, kHttpErrorDomain);
    EXPECT_EQ(told->error.code, code) << request.url.toStdString() << ": "
                                      << told->error.details["reason"].toString().toStdString();
  }
  EXPECT_EQ(run(to("/cut"))->body, "only this");
}

TEST_F(HttpClientTest, SlowIsNotSilent) {
  HttpRequest slow = to("/slow");
  slow.silence = base::Millis(2000);
  const auto told = run(slow);
  EXPECT_FALSE(told->error);
  EXPECT_EQ(told->body, "ssssssss");
}

TEST_F(HttpClientTest, SendsWhatItIsGivenAndNothingElse) {
  HttpRequest request = to("/echo?a=%2F&b=../c");
  request.headers = {{"Range", "bytes=4-"}, {"X-None", ""}, {"Host", "files.example"}};
  run(request);
  const base::HttpRequest got = last();
  EXPECT_EQ(got.target, "/echo?a=%2F&b=../c");
  EXPECT_EQ(got.header("Range"), "bytes=4-");
  EXPECT_EQ(got.header("Host"), "files.example");
  EXPECT_EQ(got.headers.count("X-None"), 1u);
  EXPECT_EQ(got.headers.count("Accept-Encoding"), 0u);
  EXPECT_EQ(got.headers.count("Expect"), 0u);

  HttpRequest post = to("/echo");
  post.method = "POST";
  post.body = "a=1&b=2";
  const auto told = run(post);
  EXPECT_EQ(told->body, "a=1&b=2");
  EXPECT_EQ(told->sent, 7);
  EXPECT_EQ(last().header("Content-Type"), "application/x-www-form-urlencoded");
  EXPECT_EQ(headerValue(told->response.headers, "x-empty"), QByteArray(""));
  EXPECT_TRUE(headerValue(told->response.headers, "x-missing").isNull());
  EXPECT_EQ(told->response.serverAddress, "127.0.0.1");
}

TEST_F(HttpClientTest, SendsAFileAsBody) {
  const base::testing::TempFolder folder;
  const std::string bytes = bytesOf(3'000'001);
  ASSERT_TRUE(base::replaceFile(folder / "body", bytes));
  for (const char* method : {"POST", "PUT"}) {
    HttpRequest request = to("/echo");
    request.method = method;
    request.bodyFile = QString::fromStdString((folder / "body").string());
    const auto told = run(request);
    EXPECT_EQ(last().method, method);
    EXPECT_TRUE(told->body.toStdString() == bytes);
    EXPECT_EQ(told->sent, 3'000'001);
  }
}

TEST_F(HttpClientTest, AnswersOfAllKinds) {
  EXPECT_EQ(run(to("/status"))->response.status, 503);
  EXPECT_EQ(run(to("/status"))->body, "busy");

  const auto part = run(to("/range"));
  EXPECT_EQ(part->response.status, 206);
  EXPECT_EQ(headerValue(part->response.headers, "content-range"), "bytes 4-7/8");

  const auto followed = run(to("/moved"));
  EXPECT_EQ(followed->response.status, 200);
  EXPECT_EQ(followed->responses, 1);
  EXPECT_TRUE(followed->response.url.endsWith(QStringLiteral("/echo?there")));
  HttpRequest reported = to("/moved");
  reported.followRedirects = false;
  EXPECT_EQ(run(reported)->response.status, 302);

  HttpRequest packed = to("/packed");
  EXPECT_LT(run(packed)->body.size(), 100'000) << "packed bytes are left alone";
  packed.inflate = true;
  EXPECT_EQ(run(packed)->body, QByteArray(1 << 20, 'z'));
}

TEST_F(HttpClientTest, WholeAnswersStopAtTheirCap) {
  const auto size = [&](int64_t cap) {
    std::pair<qsizetype, int> result;
    const base::Signal ended;
    HttpRequest packed = to("/packed");
    packed.inflate = true;
    client_.fetch(
        packed,
        [&](const HttpResponse& response, const Error& error) {
          result = {response.body.size(), error.code};
          ended.raise();
        },
        queue_, cap);
    EXPECT_TRUE(ended.wait(base::Millis(30'000)));
    return result;
  };
  EXPECT_EQ(size(1 << 20), std::pair(qsizetype{1 << 20}, 0));
  EXPECT_EQ(size((1 << 20) - 1), std::pair(qsizetype{0}, int{httpUnknown}));

  std::pair<HttpResponse, Error> waited;
  queue_.sync([&] { waited = client_.fetchAndWait(to("/status")); });
  EXPECT_EQ(waited.first.body, "busy");
  EXPECT_TRUE(client_.fetchAndWait(to("/status")).second) << "the main thread must not wait";
}

TEST_F(HttpClientTest, ASlowReceiverHoldsTheSenderBack) {
  const base::Signal go;
  Told told;
  HttpEvents events = told.events();
  events.data = [&, keep = events.data](const QByteArray& piece) {
    go.wait();
    keep(piece);
  };
  client_.start(to("/large"), std::move(events), queue_);
  base::pause(base::Millis(100));
  go.raise();
  ASSERT_TRUE(told.ended.wait(base::Millis(30'000)));
  EXPECT_FALSE(told.error);
  EXPECT_TRUE(told.body.toStdString() == bytesOf(32 << 20));
}

TEST_F(HttpClientTest, CancelledAtAnyMomentItEndsOnce) {
  for (int i = 0; i < 60; ++i) {
    const auto told = std::make_shared<Told>();
    const auto call = client_.start(to(i % 2 ? "/large" : "/echo"), told->events(), queue_);
    base::pause(base::Millis(base::random().below(4)));
    if (i % 3 == 0) {
      // From the receiver's own queue not a word comes after it.
      int ends = 0;
      queue_.sync([&] {
        call->abandon();
        ends = told->ends;
      });
      base::pause(base::Millis(1));
      queue_.sync([&] { EXPECT_EQ(told->ends, ends); });
      continue;
    }
    call->cancel();
    call->cancel();
    ASSERT_TRUE(told->ended.wait(base::Millis(10'000)));
    queue_.sync([&] {
      EXPECT_EQ(told->ends, 1);
      EXPECT_FALSE(told->afterEnd);
      EXPECT_TRUE(!told->error || told->error.code == httpCancelled);
    });
  }
}

TEST_F(HttpClientTest, ManyAtOnceOnAConcurrentQueueStayInOrder) {
  const std::string expected = bytesOf(32 << 20);
  std::vector<std::unique_ptr<Told>> all;
  for (int i = 0; i < 8; ++i) {
    all.push_back(std::make_unique<Told>());
    client_.start(to("/large"), all.back()->events(), Queue::global());
  }
  for (const auto& told : all) {
    ASSERT_TRUE(told->ended.wait(base::Millis(60'000)));
    EXPECT_TRUE(told->body == QByteArray::fromRawData(expected.data(), expected.size()));
    EXPECT_FALSE(told->afterEnd);
  }
}

TEST_F(HttpClientTest, WithoutANetworkNothingRuns) {
  Told running;
  client_.start(to("/silent"), running.events(), queue_);
  base::wait([&] { return !last().method.empty(); }, base::Millis(10'000));
  NetworkFacts facts = NetworkFacts::current();
  facts.status = NetworkFacts::none;
  NetworkFacts::set(facts);
  ASSERT_TRUE(running.ended.wait(base::Millis(10'000)));
  EXPECT_EQ(running.error.code, httpConnectionLost);
  EXPECT_EQ(run(to("/echo"))->error.code, httpOffline);
  NetworkFacts::set({});
  EXPECT_FALSE(run(to("/echo"))->error);
}

TEST(HttpClientTls, AChosenAddressKeepsNameAndCertificate) {
  const testing::TlsServer server("files.zelvar.test", [](const std::string& head) {
    return base::HttpResponse{200, {}, head.substr(head.find("Host: "), 23)};
  });
  const auto fetch = [&](const QString& host, const QString& authorities) {
    const HttpClient client(std::make_shared<CurlTransport>(CurlTransport::Options{authorities}));
    HttpRequest request;
    request.url = "https://" + host + "/film";
    request.connectTo = QStringLiteral("127.0.0.1:%1").arg(server.port());
    std::pair<HttpResponse, Error> answer;
    Queue(QStringLiteral("worker")).sync([&] { answer = client.fetchAndWait(request); });
    return answer;
  };
  const QString authority = QString::fromStdString(server.authorityFile().string());
  const auto [response, error] = fetch(QStringLiteral("files.zelvar.test"), authority);
  EXPECT_FALSE(error) << error.details["reason"].toString().toStdString();
  EXPECT_EQ(response.body, "Host: files.zelvar.test");
  EXPECT_EQ(fetch(QStringLiteral("other.zelvar.test"), authority).second.code, httpBadCertificate);
  EXPECT_EQ(fetch(QStringLiteral("files.zelvar.test"), {}).second.code, httpBadCertificate);
}

}  // namespace
}  // namespace platform
