// links: sdk_link_universal sdk_link_request_testing service_access
//
// What the long connection costs: packing and unpacking beside zlib and the cipher alone, the
// tagged codec, and round trips of a small request beside a bare echo.
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>

#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/request/testing/TestPhone.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ServerPackets.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/Tea.h"
#include "service/access/PhoneProtocols.h"

using namespace std::chrono_literals;

namespace {

const std::string kKey = "0123456789abcdef";

/// Compresses to about half, as messages do.
std::string messageLike(size_t size) {
  std::string bytes;
  while (bytes.size() < size) bytes += base::random().bytes(12) + "file name.jpg";
  bytes.resize(size);
  return bytes;
}

void measurePackets() {
  constexpr int kTimes = 20;
  const std::string data = messageLike(500 << 10);
  const double megabytes = kTimes * static_cast<double>(data.size()) / 1e6;
  const auto times = [](const auto& step) {
    return [&step] {
      for (int i = 0; i < kTimes; ++i) step();
    };
  };

  std::string packed;
  std::string encrypted;
  const auto zip = [&] { QELXP::CZmfCompress::Compress(8, data, packed, data.size()); };
  const auto encrypt = [&] { encrypted = ulvo_symmetry_encrypt2(packed, kKey); };
  zip();
  const double packLimit = best(megabytes, times([&] {
                                  zip();
                                  encrypt();
                                }));
  const double unpackLimit = best(megabytes, times([&] {
                                    std::string plain;
                                    const auto body = ulvo_symmetry_decrypt2(encrypted, kKey);
                                    QELXP::CZmfCompress::UnZip(*body, plain, data.size());
                                  }));

  NEWZMF_PROTOCAL::ZmfUpstream request;
  request.BusiBuff = data;
  QelPacketHead head;
  head.encryptType = QelEncryptTypeB2;
  head.flags = QELXP::kMayCompress | QELXP::kMethodZlib;
  const double pack = best(megabytes, times([&] { QelPacketUtil::qel_pack(head, kKey, request); }));

  NEWZMF_PROTOCAL::ZmfDownstream answer;
  answer.BusiBuff = data;
  head.flags = QELXP::kIsCompressed | QELXP::kMethodZlib;
  const std::string packet = qel::ServerPackets::packResponse(head, kKey, answer);
  const double unpack = best(megabytes, times([&] {
                               QelPacketWrapper wrapper;
                               QelPacketUtil::qel_unpack(packet, {kKey, "", ""}, wrapper);
                             }));
  printRatio("pack 500 KiB", "MB/s", pack, "zlib and cipher", packLimit);
  printRatio("unpack 500 KiB", "MB/s", unpack, "zlib and cipher", unpackLimit);
}

void measureCodec() {
  constexpr int kTimes = 100'000;
  NEWZMF_SERVICE::QelCmdGetUidByBusiIdRsp account{1, "openid", "700123", "refresh token", 7200};
  account.b2Rsp = {kKey, std::string(120, 't'), {}, "suid"};
  account.userInfo.profile0 = "Ada";
  std::string bytes;
  PackGask(account, bytes);
  std::string copy;
  const double limit = best(kTimes, [&] {
    for (int i = 0; i < kTimes; ++i) copy = std::string(bytes.data(), bytes.size());
  });
  printRatio("write a struct", "k/s",
             best(kTimes,
                  [&] {
                    for (int i = 0; i < kTimes; ++i) PackGask(account, bytes);
                  }) /
                 1e3,
             "copy its bytes", limit / 1e3);
  printRatio("read a struct", "k/s",
             best(kTimes,
                  [&] {
                    for (int i = 0; i < kTimes; ++i) UnpackGask(bytes, account);
                  }) /
                 1e3,
             "copy its bytes", limit / 1e3);
}

constexpr int kTrips = 2000;

double bareRoundTrips(size_t size) {
  const base::LoopbackServer server([](base::Connection& peer) {
    while (true) {
      const std::string bytes = peer.readSome();
      if (bytes.empty() || !peer.write(bytes)) return;
    }
  });
  const auto client = base::Connection::open("127.0.0.1", server.port());
  const std::string data(size, 'x');
  return best(kTrips, [&] {
    for (int i = 0; i < kTrips; ++i) {
      client->write(data);
      client->read(size);
    }
  });
}

struct SignedIn final : QelLoginCallback {
  void loginSucceed(QelLoginType, const QelLoginInfo&) override { done.raise(); }
  void loginFail(const QelErrorInfos&, const QelLoginInfo&) override {}
  void logoutSucceed() override {}
  void logoutFail(const QelErrorInfos&) override {}
  void needReLogin(const std::string&) override {}
  base::Signal done;
};

/// Sends the next request from inside the answer to the last.
struct Relay final : QelTransferCallback, std::enable_shared_from_this<Relay> {
  explicit Relay(QelUniversalSDK& link) : sdk(link) {}
  void sendNext() {
    QelRequestData request;
    request.command = "qeltest/echo";
    request.data = std::string(200, 'x');
    request.callback = shared_from_this();
    sdk.sendRequest(std::move(request));
  }
  void didReceviedData(const QelDataPtr&, const QelErrorInfos&) override {
    if (--left > 0) {
      sendNext();
    } else {
      done.raise();
    }
  }
  void didSendDataFail(int64_t, const QelErrorInfos& info) override {
    std::fprintf(stderr, "%s\n", info.description().c_str());
    std::exit(1);
  }
  QelUniversalSDK& sdk;
  int left = kTrips;
  base::Signal done;
};

void measureRoundTrips() {
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud", {}, base::Durable::machine);  // as at home
  cloud.addUser(1, "Ada");
  service::AccessServer server(cloud, {kKey, "secret of tickets"});
  service::PhoneProtocols protocols(server, [](auto&, auto&) { return base::HttpResponse{404}; });
  const base::LoopbackServer port([&](base::Connection& peer) { protocols.serve(peer); });
  base::Deployment deployment;
  deployment.setText("access.domain.1", "127.0.0.1");
  deployment.setText("access.ports", std::to_string(port.port()));
  deployment.setBytes("access.key", kKey);

  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"},
                  {"apn", "4"},
                  {"documentpath", folder.path()},
                  {"deviceinfo", "a phone"}};
  AppInfo app;
  app.appId = 1000;
  app.appType = 1;
  const auto sdk = std::make_shared<QelUniversalSDK>();
  sdk->init(app, phone, deployment);
  sdk->setLoginType(QelLoginType::Gabblo);
  sdk->connect();
  const auto login = std::make_shared<SignedIn>();
  sdk->getLoginManager()->login({{QelLoginInfoType::OAuthCode, server.authorise(1)}}, login);
  if (!login->done.wait(30s)) return;

  const double figure = best(kTrips, [&] {
    const auto relay = std::make_shared<Relay>(*sdk);
    relay->sendNext();
    relay->done.wait();
  });
  printRatio("round trips of 200 bytes", "/s", figure, "bare echo", bareRoundTrips(200));
}

}  // namespace

int main() {
  base::setLogHook([](const base::LogLine&) {});
  measurePackets();
  measureCodec();
  measureRoundTrips();
}
