#include "base/Format.h"
#include "sdk/runtime/CXPHttpClient.h"

#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <mutex>
#include <thread>

#include "base/Bytes.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "base/testing/TempFolder.h"
#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/XpSocket.h"

using namespace std::chrono_literals;
using base::Connection;
using base::HttpRequest;
using base::HttpResponse;

namespace {

/// Writes down what it hears.
class EventListener final : public IHttpClientSink {
 public:
  std::vector<std::string> events;
  std::vector<HttpResult> results;
  std::function<void(IHttpClient&)> then = [](IHttpClient&) {};
  std::string leadTo;
  std::function<void()> onRedirect = [] {};

  void OnConnecting(IHttpClient&, const std::string& host) override {
    events.push_back("connecting " + host);
  }
  void OnConnected(IHttpClient&) override { events.push_back("connected"); }
  void OnDownloadStart(IHttpClient&, uint64_t done, uint64_t total) override {
    events.push_back(base::format("start %d of %d", int(done), int(total)));
  }
  void OnProgress(IHttpClient&, uint64_t done, uint64_t, uint32_t, uint64_t) override {
    events.push_back(base::format("progress %d", int(done)));
  }
  void OnRedirected(IHttpClient&, std::string& url) override {
    events.push_back("redirected " + url.substr(url.find('/', 7)));
    if (!leadTo.empty()) url = leadTo;
    onRedirect();
  }
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override {
    results.push_back(result);
    then(client);
  }
};

/// What a request looked like, and the connection it came on.
struct Seen {
  HttpRequest request;
  int connection;
};

/// Carries bytes between two connections until one of them ends.
void tunnel(Connection& client, Connection& server) {
  std::thread back([&] {
    for (std::string bytes; !(bytes = server.readSome()).empty();) client.write(bytes);
    client.shutdown();
  });
  for (std::string bytes; !(bytes = client.readSome()).empty();) server.write(bytes);
  server.shutdown();
  back.join();
}

/// A proxy that wants CONNECT requests with the password "secret" of "me".
void httpProxy(Connection& client) {
  const std::string head = client.readUntil("\r\n\r\n").value_or("");
  if (head.find("Proxy-Authorization: Basic bWU6c2VjcmV0\r\n") == std::string::npos) {
    client.write("HTTP/1.1 407 Proxy Authentication Required\r\nContent-Length: 0\r\n\r\n");
    return;
  }
  const std::string target = head.substr(8, head.find(' ', 8) - 8);
  const size_t colon = target.find(':');
  const auto server = Connection::open(target.substr(0, colon),
                                       static_cast<uint16_t>(std::stoi(target.substr(colon + 1))));
  if (!server) {
    client.write("HTTP/1.1 502 Bad Gateway\r\n\r\n");
    return;
  }
  client.write("HTTP/1.1 200 Connec");
  base::pause(2ms);
  client.write("tion established\r\nVia: test\r\n\r\n");
  tunnel(client, *server);
}

/// The same in SOCKS5.
void socksProxy(Connection& client) {
  if (client.read(3) != "\5\1\2") return;
  client.write("\5\2");
  if (client.read(11) != "\1\2me\6secret") return;
  client.write(std::string("\1\0", 2));
  const std::string request = client.read(10).value_or("");
  if (!request.starts_with(std::string("\5\1\0\1", 4))) return;
  const std::string bytes = request.substr(4, 4);
  uint32_t ip = 0;
  std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char*>(&ip));
  const auto port = base::ByteReader(std::string_view(request).substr(8)).read<uint16_t>();
  const auto server = Connection::open(xpnet_iptostr(ip), port);
  client.write(std::string("\5", 1) + (server ? '\0' : '\5') + std::string("\0\1\0\0\0\0\0\0", 8));
  if (server) tunnel(client, *server);
}

/// A client against a scripted server on loopback, on each way that leads there.
class HttpClient : public testing::TestWithParam<XPProxyType> {
 protected:
  HttpClient() {
    if (GetParam() != XPProxyType::none) {
      proxy.emplace(GetParam() == XPProxyType::http ? httpProxy : socksProxy);
      XPSetGlobalProxyInfo(GetParam(), "127.0.0.1", proxy->port(), "me", "secret");
    }
    owner->Start();
    on([this] {
      client = std::make_unique<CXPHttpClient>(owner);
      client->SetSink(listener);
      client->SetUseProxy(proxy.has_value());
    });
  }
  ~HttpClient() override {
    on([this] { client = nullptr; });
    owner->Stop();
    XPSetGlobalProxyInfo(XPProxyType::none, "", 0, "", "");
  }

  void on(const std::function<void()>& body) { CXPTaskBase::RunAndWait(owner, owner, body); }

  /// Runs the request and waits for its end.
  HttpResult run(const std::function<bool()>& request) {
    size_t before = 0;
    on([&] {
      before = listener->results.size();
      EXPECT_TRUE(request());
    });
    std::optional<HttpResult> result;
    EXPECT_TRUE(eventually([&] {
      if (listener->results.size() > before) result = listener->results[before];
      return result.has_value();
    }));
    return result.value_or(HttpResult::failed);
  }
  /// The condition is looked at on the owner task.
  bool eventually(const std::function<bool()>& condition) {
    bool holds = false;
    for (int i = 0; i < 20'000 && !holds; ++i) {
      base::pause(1ms);
      on([&] { holds = condition(); });
    }
    return holds;
  }
  HttpResult get(const std::string& path) {
    return run([&] { return client->DownloadToBuffer(server.url(path)); });
  }
  size_t seenCount() {
    std::lock_guard lock(mutex);
    return seen.size();
  }
  std::vector<Seen> seenSoFar() {
    std::lock_guard lock(mutex);
    return std::exchange(seen, {});
  }

  std::optional<HttpResponse> answer(const HttpRequest& request, Connection& connection) {
    {
      std::lock_guard lock(mutex);
      seen.push_back({request, connection.descriptor()});
    }
    return script(request, connection);
  }

  std::mutex mutex;
  std::vector<Seen> seen;
  std::function<std::optional<HttpResponse>(const HttpRequest&, Connection&)> script =
      [](const HttpRequest& request, Connection&) {
        return HttpResponse{.body = "you sent " + request.body};
      };
  base::HttpServer server{
      [this](const auto& request, auto& connection) { return answer(request, connection); }};
  std::optional<base::LoopbackServer> proxy;
  const CScopePtr<CXPTaskBase> owner = std::make_shared<CXPTaskBase>("owner");
  const std::shared_ptr<EventListener> listener = std::make_shared<EventListener>();
  std::unique_ptr<CXPHttpClient> client;
  const base::testing::TempFolder folder;
};

std::string nameOf(const testing::TestParamInfo<XPProxyType>& way) {
  const char* const names[] = {"direct", "httpProxy", "socks5"};
  return names[static_cast<int>(way.param)];
}
INSTANTIATE_TEST_SUITE_P(Ways, HttpClient,
                         testing::Values(XPProxyType::none, XPProxyType::http, XPProxyType::socks5),
                         nameOf);

TEST_P(HttpClient, SendsTheHeadThatServersKnow) {
  // One raw look at the bytes; the other tests let a server parse them.
  std::string raw;
  base::LoopbackServer plain([&](Connection& connection) {
    raw = connection.readUntil("\r\n\r\n").value_or("");
    raw += connection.read(4).value_or("");
    connection.write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
  });
  const std::string host = "127.0.0.1:" + std::to_string(plain.port());
  EXPECT_EQ(run([&] {
              EXPECT_TRUE(client->AddInfo("Content-Encoding", " gzip "));
              EXPECT_TRUE(client->AddInfo("User-Agent", "tester"));
              EXPECT_FALSE(client->AddInfo("X", "a\r\nInjected: yes"));
              return client->Upload("http://" + host + "/w.cgi?a=b", "body");
            }),
            HttpResult::success);
  EXPECT_EQ(raw,
            "POST /w.cgi?a=b HTTP/1.1\r\nAccept: */*\r\nConnection:Keep-Alive\r\n"
            "Content-Encoding:gzip\r\nuser-agent: tester\r\nHost: " +
                host + "\r\nPragma: no-cache\r\nContent-Length: 4\r\n\r\nbody");
}

TEST_P(HttpClient, KeepsTheConnectionForTheNextRequest) {
  EXPECT_EQ(get("/1"), HttpResult::success);
  on([&] {
    EXPECT_EQ(client->GetDownloadedBuffer(), "you sent ");
    EXPECT_EQ(client->GetStatusCode(), 200u);
    EXPECT_EQ(client->QueryInfo("CONTENT-length"), "9");
    EXPECT_EQ(client->GetPeerName().port, server.port());
    EXPECT_NE(client->NativeSocket(), -1);
  });
  EXPECT_EQ(run([&] { return client->Upload(server.url("/2"), "x"); }), HttpResult::success);
  const auto requests = seenSoFar();
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[0].connection, requests[1].connection);
}

TEST_P(HttpClient, TellsEachEndByItsCode) {
  const auto plain = [](int status, base::HttpHeaders headers = {}) {
    return HttpResponse{status, std::move(headers), "text"};
  };
  const std::map<std::string, std::function<std::optional<HttpResponse>(Connection&)>> answers = {
      {"/304",
       [&](auto&) {
         return HttpResponse{304, {{"Content-Length", "0"}}, ""};
       }},
      {"/401", [&](auto&) { return plain(401); }},
      {"/402", [&](auto&) { return plain(402); }},
      {"/404", [&](auto&) { return plain(404); }},
      {"/418", [&](auto&) { return plain(418); }},
      {"/500", [&](auto&) { return plain(500); }},
      {"/503", [&](auto&) { return plain(503); }},
      {"/nowhere", [&](auto&) { return plain(302); }},
      {"/itself",
       [&](auto&) {
         return plain(302, {{"Location", "/itself"}});
       }},
      {"/https",
       [&](auto&) {
         return plain(302, {{"Location", "https://127.0.0.1/"}});
       }},
      {"/hang-up", [&](auto&) { return std::nullopt; }},
      {"/not-http",
       [&](auto& connection) {
         connection.write("HELLO you there\r\n\r\n");
         return std::nullopt;
       }},
      {"/long-head",
       [&](auto& connection) {
         connection.write("HTTP/1.1 200 OK\r\nX: " + std::string(11'000, 'x'));
         connection.readSome();
         return std::nullopt;
       }},
      {"/no-number",
       [&](auto& connection) {
         connection.write("HTTP/1.1 200 OK\r\nContent-Length: 99999999999999999999999\r\n\r\nx");
         return std::nullopt;
       }},
      {"/endless",
       [&](auto& connection) {  // ends with the connection
         connection.write("HTTP/1.1 200 OK\r\n\r\nall there is");
         return std::nullopt;
       }},
      {"/silent-end",
       [&](auto& connection) {  // ends with silence
         connection.write("HTTP/1.1 200 OK\r\n\r\nall there is");
         connection.readSome();
         return std::nullopt;
       }},
  };
  script = [&](const HttpRequest& request, Connection& connection) {
    return answers.at(request.path())(connection);
  };
  const std::pair<const char*, HttpResult> cases[] = {
      {"/304", HttpResult::notModified},  {"/401", HttpResult::refused},
      {"/402", HttpResult::refused},      {"/404", HttpResult::notFound},
      {"/418", HttpResult::failed},       {"/500", HttpResult::success},
      {"/503", HttpResult::unavailable},  {"/nowhere", HttpResult::notFound},
      {"/itself", HttpResult::notFound},  {"/https", HttpResult::failed},
      {"/hang-up", HttpResult::refused},  {"/not-http", HttpResult::failed},
      {"/long-head", HttpResult::failed}, {"/no-number", HttpResult::failed},
      {"/endless", HttpResult::success},
  };
  for (const auto& [path, result] : cases) EXPECT_EQ(get(path), result) << path;
  on([&] { client->SetRequestTimeout(10s, 200ms, 3); });
  EXPECT_EQ(get("/silent-end"), HttpResult::success);

  EXPECT_EQ(run([&] { return client->DownloadToBuffer("https://127.0.0.1/"); }),
            HttpResult::badRequest);
  EXPECT_EQ(run([&] { return client->UploadFile(server.url("/"), folder / "missing"); }),
            HttpResult::badRequest);
  EXPECT_EQ(run([&] { return client->Download(server.url("/500"), folder / "no/such/folder"); }),
            HttpResult::storage);
  const base::HeldPort unused;
  const std::string refused = "http://127.0.0.1:" + std::to_string(unused.port()) + "/";
  EXPECT_EQ(run([&] { return client->DownloadToBuffer(refused); }), HttpResult::noConnection);
}

/// Serves one file with ranges and breaks the connection off where the script says.
struct CutFile {
  std::string bytes;
  std::vector<size_t> cuts;
  std::atomic<size_t> answers{0};

  std::optional<HttpResponse> operator()(const HttpRequest& request, Connection& connection) {
    const std::string range = request.header("Range");
    const size_t start = range.empty() ? 0 : std::stoul(range.substr(range.find('=') + 1));
    const std::string part = bytes.substr(start);
    std::string head = range.empty() ? "HTTP/1.1 200 OK\r\n" : "HTTP/1.1 206 Partial Content\r\n";
    if (!range.empty()) {
      head += base::format("Content-Range: bytes %zu-%zu/%zu\r\n", start, bytes.size() - 1,
                           bytes.size());
    }
    connection.write(head + base::format("Content-Length: %zu\r\n\r\n", part.size()));
    const size_t answer = answers++;
    const size_t end = answer < cuts.size() ? cuts[answer] : part.size();
    connection.write(std::string_view(part).substr(0, end));
    return std::nullopt;
  }
};

TEST_P(HttpClient, ADownloadCutTwiceEndsWhole) {
  const size_t size = GetParam() == XPProxyType::none ? 100 << 20 : 10 << 20;
  CutFile file{.bytes = base::random().bytes(size), .cuts = {size / 3, size / 2 + 1}};
  script = std::ref(file);
  EXPECT_EQ(run([&] { return client->Download(server.url("/film"), folder / "film"); }),
            HttpResult::success);
  const auto digests = base::digestFile(folder / "film");
  ASSERT_TRUE(digests);
  EXPECT_TRUE(digests->sha1 == base::sha1(file.bytes));
  EXPECT_EQ(file.answers, 3u);
}

TEST_P(HttpClient, NeverJoinsTwoVersionsOfAFile) {
  const std::string old(1000, 'a'), current(1000, 'b');
  script = [&](const HttpRequest& request, Connection& connection) -> std::optional<HttpResponse> {
    if (request.header("Range").empty() && seenCount() == 1) {
      connection.write("HTTP/1.1 200 OK\r\nETag: \"1\"\r\nContent-Length: 1000\r\n\r\n" +
                       old.substr(0, 300));
      return std::nullopt;
    }
    HttpResponse answer{200, {{"ETag", "\"2\""}}, current};
    if (!request.header("Range").empty()) {
      answer = {
          206, {{"ETag", "\"2\""}, {"Content-Range", "bytes 300-999/1000"}}, current.substr(300)};
    }
    return answer;
  };
  EXPECT_EQ(run([&] { return client->Download(server.url("/"), folder / "file"); }),
            HttpResult::success);
  EXPECT_EQ(base::readFile(folder / "file"), current);
}

TEST_P(HttpClient, ResumesOnlyWhereTheServersPartBegins) {
  CutFile file{.bytes = "0123456789"};
  const std::string path = folder / "file";
  const auto hold = [&](const std::string& bytes) { ASSERT_TRUE(base::replaceFile(path, bytes)); };
  const auto download = [&](bool resume) {
    return run([&] { return client->Download(server.url("/"), path, resume); });
  };
  script = std::ref(file);
  hold("0123");
  EXPECT_EQ(download(true), HttpResult::success);
  EXPECT_EQ(base::readFile(path), file.bytes);
  EXPECT_EQ(seenSoFar().at(0).request.header("Range"), "bytes=4-");

  script = [](const HttpRequest&, Connection&) { return HttpResponse{500, {}, "out of order"}; };
  hold("0123");
  EXPECT_EQ(download(true), HttpResult::success);
  on([&] { EXPECT_EQ(client->GetStatusCode(), 500u); });
  EXPECT_EQ(base::readFile(path), "0123") << "the server's excuse is not the file";

  script = std::ref(file);
  hold("abcd");  // without resume it is not kept
  EXPECT_EQ(download(false), HttpResult::success);
  EXPECT_EQ(base::readFile(path), file.bytes);

  const struct {
    const char* what;
    const char* head;
    const char* body;
  } cases[] = {
      {"another part",
       "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes 2-9/10\r\nContent-Length: 8\r\n\r\n",
       "23456789"},
      {"the file has shrunk", "HTTP/1.1 416 Range Not Satisfiable\r\nContent-Length: 0\r\n\r\n",
       ""},
      {"ranges are ignored", "HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\n", "0123456789"},
  };
  for (const auto& each : cases) {
    hold("wxyz");
    script = [&](const HttpRequest& request,
                 Connection& connection) -> std::optional<HttpResponse> {
      if (request.header("Range").empty()) return HttpResponse{.body = file.bytes};
      connection.write(std::string(each.head) + each.body);
      return std::nullopt;
    };
    EXPECT_EQ(download(true), HttpResult::success) << each.what;
    EXPECT_EQ(base::readFile(path), file.bytes) << each.what;
  }
}

TEST_P(HttpClient, ReadsChunksAndLeavesTheConnectionClean) {
  script = [&](const HttpRequest& request, Connection& connection) -> std::optional<HttpResponse> {
    const bool trailer = request.path() == "/trailer";
    std::string bytes = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n";
    if (trailer) bytes += "Trailer: X-Sum\r\n";
    bytes += "\r\n3;note=x\r\nabc\r\nA\r\n0123456789\r\n0";
    connection.write(bytes);
    if (request.path() == "/late") base::pause(30ms);
    connection.write(trailer ? "\r\nX-Sum: 42\r\n\r\n" : "\r\n\r\n");
    base::HttpServer::serve(
        [&](const HttpRequest& next, Connection& same) { return answer(next, same); }, connection);
    return std::nullopt;
  };
  for (const char* path : {"/late", "/", "/trailer", "/"}) {
    EXPECT_EQ(get(path), HttpResult::success);
    on([&] {
      EXPECT_EQ(client->GetDownloadedBuffer(), "abc0123456789") << path;
      EXPECT_EQ(client->QueryInfo("X-Sum"),
                std::string(path) == "/trailer" ? std::optional<std::string>("42") : std::nullopt);
    });
  }
  const auto requests = seenSoFar();
  ASSERT_EQ(requests.size(), 4u);
  for (const auto& each : requests) EXPECT_EQ(each.connection, requests[0].connection);
}

TEST_P(HttpClient, FollowsRedirectsAndLetsTheSinkLeadThem) {
  script = [&](const HttpRequest& request, Connection&) {
    const std::string path = request.path();
    if (path == "/end") return HttpResponse{.body = request.method};
    if (path == "/a/b") return HttpResponse{302, {{"Location", "../end"}}, ""};
    const int number = std::stoi(path.substr(1));
    return HttpResponse{307, {{"Location", "/" + std::to_string(number + 1)}}, ""};
  };
  EXPECT_EQ(get("/a/b?q=/x"), HttpResult::success);
  EXPECT_EQ(listener->events, std::vector<std::string>{"redirected /end"});
  EXPECT_EQ(get("/1"), HttpResult::failed) << "a chain without end";
  EXPECT_EQ(seenSoFar().size(), 2u + 6u);
  listener->leadTo = server.url("/end");
  EXPECT_EQ(get("/1"), HttpResult::success);

  listener->onRedirect = [&] { client = nullptr; };
  on([&] { EXPECT_TRUE(client->DownloadToBuffer(server.url("/1"))); });
  EXPECT_TRUE(eventually([&] { return !client; }));
}

TEST_P(HttpClient, SendsAHeadAsItStands) {
  EXPECT_EQ(run([&] {
              return client->Post("127.0.0.1", server.port(),
                                  "PUT /raw HTTP/1.1\r\ncontent-length: 3\r\n\r\n", "abc");
            }),
            HttpResult::success);
  const HttpRequest request = seenSoFar().at(0).request;
  EXPECT_EQ(request.method + request.target + request.body, "PUT/rawabc");
  EXPECT_EQ(request.headers.size(), 1u);
}

TEST_P(HttpClient, AsksForNewsSinceADate) {
  EXPECT_EQ(run([&] { return client->DownloadToBuffer(server.url("/"), 784'111'777); }),
            HttpResult::success);
  EXPECT_EQ(seenSoFar().at(0).request.header("If-Modified-Since"), "Sun, 06 Nov 1994 08:49:37 GMT");
}

TEST_P(HttpClient, TellsWhatWasAskedFor) {
  on([&] { client->SetEventMask(1 | 2 | 4 | 16); });
  EXPECT_EQ(get("/"), HttpResult::success);
  EXPECT_EQ(listener->events, (std::vector<std::string>{"connecting 127.0.0.1", "connected",
                                                        "start 0 of 9", "progress 9"}));
}

TEST_P(HttpClient, TellsWhoseRequestEndedAndWhereItsFileIs) {
  on([&] { client->SetCustomData(std::string("mine")); });
  const std::filesystem::path file = folder / "file";
  EXPECT_EQ(run([&] {
              const bool started = client->Download(server.url("/"), file);
              EXPECT_NE(client->GetLogId(), 0u);
              return started;
            }),
            HttpResult::success);
  on([&] {
    EXPECT_EQ(client->GetDownloadedFilePath(), file);
    EXPECT_EQ(std::any_cast<std::string>(client->GetCustomData()), "mine");
  });
  EXPECT_EQ(get("/"), HttpResult::success);
  on([&] { EXPECT_EQ(client->GetDownloadedFilePath(), ""); });
}

TEST_P(HttpClient, AnAnswerMayComeBeforeTheWholeRequestHasGone) {
  base::LoopbackServer hasty([](Connection& connection) {
    connection.readUntil("\r\n\r\n");
    connection.write("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nno");
    base::pause(20ms);  // and breaks off what it did not read
  });
  const std::string url = "http://127.0.0.1:" + std::to_string(hasty.port()) + "/";
  on([&] { client->SetEventMask(CXPHttpClient::kProgress); });
  for (const size_t size : {50 << 20, 0}) {
    EXPECT_EQ(run([&] {
                return client->HttpRequestToBuffer(url, HTTPMETHOD::post, std::string(size, 'x'));
              }),
              HttpResult::success);
    on([&] { EXPECT_EQ(client->GetDownloadedBuffer(), "no"); });
  }
}

TEST_P(HttpClient, SendsAFormWithItsFile) {
  ASSERT_TRUE(base::replaceFile(folder / "a\"b.txt", "file text"));
  std::string length;
  script = [&](const HttpRequest& request, Connection&) {
    length = request.header("Content-Length");
    return HttpResponse{.body = request.body + "|" + request.header("Content-Type")};
  };
  EXPECT_EQ(run([&] {
              EXPECT_TRUE(client->AddFormData("who\r\n", "me"));
              return client->UploadFormFile(server.url("/form"), "doc", folder / "a\"b.txt");
            }),
            HttpResult::success);
  std::string body;
  on([&] { body = client->GetDownloadedBuffer(); });
  const std::string boundary = body.substr(body.find("boundary=") + 9);
  const std::string form =
      "--" + boundary + "\r\nContent-Disposition: form-data; name=\"who%0D%0A\"\r\n\r\nme\r\n--" +
      boundary +
      "\r\nContent-Disposition: form-data; name=\"doc\"; "
      "filename=\"a%22b.txt\"\r\nContent-Type: application/octet-stream\r\n"
      "Content-Transfer-Encoding: binary\r\n\r\nfile text\r\n--" +
      boundary + "--\r\n\r\n";
  EXPECT_EQ(body, form + "|multipart/form-data; boundary=" + boundary);
  EXPECT_EQ(length, std::to_string(form.size()));
}

TEST_P(HttpClient, TriesAKeptConnectionThatWasClosedAgain) {
  std::atomic<int> count = 0;
  script = [&](const HttpRequest&, Connection&) -> std::optional<HttpResponse> {
    if (++count == 2) return std::nullopt;  // hangs up instead of an answer
    return HttpResponse{.body = "ok"};
  };
  on([&] { client->SetRequestTimeout(10s, 10s, 0); });
  EXPECT_EQ(get("/"), HttpResult::success);
  EXPECT_EQ(run([&] { return client->Upload(server.url("/"), "once more"); }), HttpResult::success);
  EXPECT_EQ(seenSoFar().at(2).request.body, "once more");
}

TEST_P(HttpClient, ARequestCanBeCancelledOrFollowedFromInside) {
  base::Signal arrived, go;
  script = [&](const HttpRequest& request, Connection&) {
    if (request.path() == "/slow") {
      arrived.raise();
      go.wait(10s);
    }
    return HttpResponse{.body = request.path()};
  };
  on([&] {
    EXPECT_TRUE(client->Download(server.url("/slow"), folder / "slow"));
    EXPECT_FALSE(client->DownloadToBuffer(server.url("/"))) << "one at a time";
  });
  ASSERT_TRUE(arrived.wait(10s));
  on([&] {
    client->CancelDownload();
    EXPECT_FALSE(client->IsRunning());
  });
  go.raise();

  int left = 3;
  listener->then = [&](IHttpClient& same) {
    if (--left > 0) {
      EXPECT_TRUE(same.DownloadToBuffer(server.url("/" + std::to_string(left))));
    }
  };
  EXPECT_EQ(get("/first"), HttpResult::success);
  EXPECT_TRUE(eventually([&] { return left == 0; }));
  on([&] {
    EXPECT_EQ(listener->results.size(), 3u) << "the cancelled one is not told";
    EXPECT_EQ(client->GetDownloadedBuffer(), "/1");
    // And the client may go inside the last call.
    listener->then = [&](IHttpClient&) { client = nullptr; };
  });
  EXPECT_EQ(get("/last"), HttpResult::success);
}

TEST_P(HttpClient, DestructionLeavesAPartialFileAtItsFinalLength) {
  const base::Signal go;
  script = [go](const HttpRequest&, Connection& connection) -> std::optional<HttpResponse> {
    connection.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nbegun");
    go.wait(10s);
    return std::nullopt;
  };
  struct Sink : IHttpClientSink {
    void OnDownloadComplete(IHttpClient&, HttpResult) override {}
    void OnProgress(IHttpClient&, uint64_t done, uint64_t, uint32_t, uint64_t) override {
      if (done > 0) received.raise();
    }
    base::Signal received;
  };
  const auto sink = std::make_shared<Sink>();
  on([&] {
    client->SetSink(sink);
    client->SetEventMask(CXPHttpClient::kProgress);
    EXPECT_TRUE(client->Download(server.url("/"), folder / "partial"));
  });
  ASSERT_TRUE(sink->received.wait(10s));
  on([&] {
    client = nullptr;
    EXPECT_EQ(base::readFile(folder / "partial"), "begun");
  });
  go.raise();
}

TEST(HttpClientWithoutOwner, AnUnusableAddressCompletes) {
  struct Sink : IHttpClientSink {
    void OnDownloadComplete(IHttpClient&, HttpResult result) override {
      if (result == HttpResult::badRequest) refused.raise();
    }
    base::Signal refused;
  };
  const auto sink = std::make_shared<Sink>();
  CXPHttpClient client(nullptr);
  client.SetSink(sink);
  EXPECT_TRUE(client.DownloadToBuffer("http://"));
  EXPECT_TRUE(sink->refused.wait(10s));
  EXPECT_FALSE(client.IsRunning());
}

TEST(HttpClientWithoutOwner, ASinkMayCancelAndAskAnewInEveryCall) {
  struct Sink : IHttpClientSink {
    void OnConnecting(IHttpClient& client, const std::string&) override { again(client); }
    void OnConnected(IHttpClient& client) override { again(client); }
    void OnDownloadStart(IHttpClient& client, uint64_t, uint64_t) override { again(client); }
    void OnProgress(IHttpClient& client, uint64_t, uint64_t, uint32_t, uint64_t) override {
      again(client);
    }
    void OnDownloadComplete(IHttpClient& client, HttpResult) override {
      if (client.GetDownloadedBuffer() == "/second") ended.raise();
    }
    void again(IHttpClient& client) const {
      client.CancelDownload();
      client.SetEventMask(0);
      client.DownloadToBuffer(url + "second");
    }
    std::string url;
    base::Signal ended;
  };
  base::HttpServer server(
      [](const HttpRequest& request, Connection&) { return HttpResponse{.body = request.target}; });
  for (const auto event : {CXPHttpClient::kConnecting, CXPHttpClient::kConnected,
                           CXPHttpClient::kDownloadStart, CXPHttpClient::kProgress}) {
    const auto sink = std::make_shared<Sink>();
    sink->url = server.url("/");
    CXPHttpClient client(nullptr);
    client.SetSink(sink);
    client.SetEventMask(event);
    EXPECT_TRUE(client.DownloadToBuffer(server.url("/first")));
    EXPECT_TRUE(sink->ended.wait(10s)) << event;
  }
}

}  // namespace
