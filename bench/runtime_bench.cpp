// links: sdk_runtime
//
// The hot paths of the runtime, each beside what bare calls reach: calls to a task, packets over a
// socket, an HTTP download, the cipher.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "base/Bytes.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "bench/Measure.h"
#include "sdk/runtime/CXPHttpClient.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/Tea.h"
#include "sdk/runtime/XpNetHelp.h"

namespace {

constexpr int64_t kGigabyte = 1 << 30;

void measureCalls() {
  constexpr int kCalls = 1'000'000;
  const auto executor = base::makeExecutor("bare");
  const double limit = best(kCalls, [&] {
    std::atomic<int> ran = 0;
    for (int i = 0; i < kCalls; ++i) executor->post([&] { ++ran; });
    base::wait([&] { return ran == kCalls; });
  });
  for (const bool io : {false, true}) {
    const CScopePtr<CXPTaskBase> task =
        io ? std::make_shared<CXPTaskIO>("io") : std::make_shared<CXPTaskBase>("plain");
    task->Start();
    const double figure = best(kCalls, [&] {
      std::atomic<int> ran = 0;
      for (int i = 0; i < kCalls; ++i) CXPTaskBase::PushTask(task, CScopeCall([&] { ++ran; }));
      base::wait([&] { return ran == kCalls; });
    });
    printRatio(io ? "calls to an I/O task" : "calls to a task", "M/s", figure / 1e6,
               "bare executor", limit / 1e6);
    task->Stop();
  }
}

constexpr uint32_t kPacket = 65'536;

/// Sends packets as fast as they go, or counts those that arrive.
class Line final : public CXPICombineTCPSocketSink {
 public:
  std::unique_ptr<CXPCombineTCPSocket> socket;
  std::string packet;
  int64_t toSend = 0;
  std::atomic<int64_t> received{0};

  void OnRecv(std::string_view bytes, CXPCombineTCPSocket&) override {
    received += static_cast<int64_t>(bytes.size());
  }
  void OnSend(CXPCombineTCPSocket&) override {
    while (toSend > 0 && socket->Send(packet) > 0) toSend -= kPacket;
  }
};

double packetsPerSecond(bool sending) {
  const auto task = std::make_shared<CXPTaskIO>("packets");
  task->Start();
  const double figure = best(kGigabyte, [&] {
    const auto line = std::make_shared<Line>();
    line->packet = base::ByteWriter().write<uint32_t>(kPacket).bytes();
    line->packet.resize(kPacket, 'x');
    const base::Signal served;
    base::LoopbackServer server([&](base::Connection& connection) {
      // The other end is bare, so that only one packet socket is measured.
      int64_t moved = 0;
      std::string buffer(kPacket, 'x');
      if (sending) {
        while (moved < kGigabyte) {
          const ssize_t got = recv(connection.descriptor(), buffer.data(), buffer.size(), 0);
          if (got <= 0) break;
          moved += got;
        }
      } else {
        for (; moved < kGigabyte; moved += kPacket) connection.write(line->packet);
      }
      served.raise();
    });
    CXPTaskBase::RunAndWait(task, task, [&] {
      if (sending) line->toSend = kGigabyte;
      line->socket = XPCreateCombineTCPSocket();
      line->socket->SetSink(line);
      line->socket->SetCombineInfo(
          4, [](std::string_view head) { return base::ByteReader(head).read<uint32_t>(); }, 2048);
      const int64_t descriptor = xpsocket_create6(XPTransport::tcp, false, kPhoneIPv4);
      xpsocket_connect(descriptor, "127.0.0.1", server.port());
      line->socket->Attach(descriptor);
    });
    served.wait();
    base::wait([&] { return sending || line->received == kGigabyte; });
    CXPTaskBase::RunAndWait(task, task, [&] { line->socket = nullptr; });
  });
  task->Stop();
  return figure / 1e9;
}

void measurePackets() {
  const double limit = best(kGigabyte, [] {
    base::LoopbackServer server([](base::Connection& connection) {
      const std::string packet(kPacket, 'x');
      for (int64_t sent = 0; sent < kGigabyte; sent += kPacket) connection.write(packet);
    });
    const auto connection = base::Connection::open("127.0.0.1", server.port());
    std::string buffer(kPacket, '\0');
    for (int64_t got = 0; got < kGigabyte;) {
      const ssize_t count = recv(connection->descriptor(), buffer.data(), buffer.size(), 0);
      if (count <= 0) std::abort();
      got += count;
    }
  });
  for (const bool sending : {true, false}) {
    printRatio(sending ? "64 KiB packets sent" : "64 KiB packets received", "GB/s",
               packetsPerSecond(sending), "bare loop", limit / 1e9);
  }
}

class Ended final : public IHttpClientSink {
 public:
  base::Signal signal;
  void OnDownloadComplete(IHttpClient&, HttpResult result) override {
    if (result != HttpResult::success) std::abort();
    signal.raise();
  }
};

void measureDownload() {
  const base::HttpServer server([](const auto&, base::Connection& peer) {
    static const std::string piece(1 << 20, 'x');
    peer.write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(kGigabyte) + "\r\n\r\n");
    for (int64_t sent = 0; sent < kGigabyte && peer.write(piece);) sent += 1 << 20;
    return std::nullopt;
  });
  const std::string url = server.url("/film");
  const double limit = best(kGigabyte, [&] {
    if (std::system(("curl -s -o /dev/null " + url).c_str()) != 0) std::abort();
  });
  const auto owner = std::make_shared<CXPTaskBase>("owner");
  owner->Start();
  const double figure = best(kGigabyte, [&] {
    const auto ended = std::make_shared<Ended>();
    std::unique_ptr<CXPHttpClient> client;
    CXPTaskBase::RunAndWait(owner, owner, [&] {
      client = std::make_unique<CXPHttpClient>(owner);
      client->SetSink(ended);
      client->Download(url, "/dev/null");
    });
    ended->signal.wait();
    CXPTaskBase::RunAndWait(owner, owner, [&] { client = nullptr; });
  });
  owner->Stop();
  printRatio("HTTP download of 1 GB", "GB/s", figure / 1e9, "curl", limit / 1e9);
}

void measureCipher() {
  constexpr size_t kSize = 64 << 20;
  const std::string key = "sixteen byte key", plain(kSize, 'x');
  std::string blocks = plain;
  const double limit = best(kSize, [&] {
    for (size_t at = 0; at < kSize; at += 8) TeaEncryptECB(&blocks[at], key.data(), &blocks[at]);
  });
  std::string sealed;
  const double encrypting = best(kSize, [&] { sealed = ulvo_symmetry_encrypt2(plain, key); });
  const double decrypting = best(kSize, [&] {
    if (!ulvo_symmetry_decrypt2(sealed, key)) std::abort();
  });
  printRatio("cipher, encrypting", "MB/s", encrypting / 1e6, "blocks alone", limit / 1e6);
  printRatio("cipher, decrypting", "MB/s", decrypting / 1e6, "blocks alone", limit / 1e6);
}

}  // namespace

int main() {
  measureCalls();
  measurePackets();
  measureDownload();
  measureCipher();
}
