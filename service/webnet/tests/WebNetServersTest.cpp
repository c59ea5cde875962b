#include "service/webnet/WebNetServers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/DatagramServer.h"
#include "base/testing/TempFolder.h"
#include "service/webnet/DnsAnswers.h"

namespace service {
namespace {

using ::testing::HasSubstr;

/// Other programs talk to the servers.
class WebNetServersTest : public ::testing::Test {
 protected:
  WebNetServersTest() {
    deployment.setText("web.domain", "cloud.test");
    start();
  }

  void start() {
    const auto echo = [](const base::HttpRequest& request) {
      if (request.path() == "/download") return base::HttpResponse{.part = base::FilePart()};
      return base::HttpResponse{.body = request.method + request.target + request.body};
    };
    servers.emplace(folder.path(), deployment, WebNetServers::Origin{4711, echo});
  }

  std::string run(const std::string& command) const {
    EXPECT_EQ(std::system((command + " > " + (folder / "output").string()).c_str()), 0) << command;
    return base::readFile(folder / "output").value_or("");
  }

  const base::testing::TempFolder folder;
  base::Deployment deployment;
  std::optional<WebNetServers> servers;
  const base::HttpServer http{[this](const base::HttpRequest& request, base::Connection&) {
    return servers->handlers().at(request.path())(request);
  }};
  const base::LoopbackServer proxy{[this](base::Connection& peer) { servers->proxy()(peer); }};
};

TEST_F(WebNetServersTest, DigReadsTheDnsAnswers) {
  const base::testing::DatagramServer dns(
      [](std::string_view query) { return answerDns(query, "cloud.test"); });
  const std::string dig = "dig @127.0.0.1 +time=20 -p " + std::to_string(dns.port()) + ' ';
  EXPECT_EQ(run(dig + "+short Docs.Cloud.test"), "127.0.0.1\n");
  EXPECT_THAT(run(dig + "cloud.test AAAA"), HasSubstr("ANSWER: 0"));
  EXPECT_THAT(run(dig + "notcloud.test"), HasSubstr("status: REFUSED"));
}

TEST_F(WebNetServersTest, CurlReachesTheCloudThroughTheProxyAndNothingElse) {
  const std::string curl =
      "curl -s --noproxy '*' --http2-prior-knowledge -w ' %{http_code} %header{q-direct-domain}' "
      "--connect-to ::127.0.0.1:" +
      std::to_string(proxy.port()) + " http://";
  const std::pair<const char*, const char*> cases[] = {
      {"cloud.test:4711/page -d body", "POST/pagebody 200 "},
      {"probe.cloud.test/ping", " 200 "},
      {"127.0.0.1:4711/download", " 801 "},
      {"127.0.0.1:22/page", " 801 "},
      {"elsewhere.test:4711/page", " 803 elsewhere.test"}};
  for (const auto& [address, expected] : cases) EXPECT_EQ(run(curl + address), expected);
}

TEST_F(WebNetServersTest, KeysOutliveARestartAndForgedRequestsAreRefused) {
  const std::string key = deployment.text("webnet.envelope.key");
  start();
  EXPECT_EQ(deployment.text("webnet.envelope.key"), key);
  const std::string curl =
      "curl -s --noproxy '*' -w '%{http_code}' -d 0123456789abcdef " + http.url("");
  const std::pair<std::string, const char*> cases[] = {{"/?tk=guessed", "700"},
                                                       {"/?rxkey=" + std::string(256, '1'), "701"},
                                                       {"/", "701"},
                                                       {"/ajax?k=" + std::string(256, '1'), "400"}};
  for (const auto& [target, status] : cases) EXPECT_EQ(run(curl + target), status) << target;
}

}  // namespace
}  // namespace service
