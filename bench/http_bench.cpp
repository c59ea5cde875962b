// links: platform_net platform_foundation
//
// A download of 1 GB over loopback through the HTTP client, beside curl from the same server.
#include <QCoreApplication>

#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "bench/Measure.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/net/HttpClient.h"

namespace {

constexpr int64_t kSize = 1 << 30;

/// Sends one piece of memory over and over.
std::optional<base::HttpResponse> serve(const base::HttpRequest&, base::Connection& peer) {
  static const std::string piece(1 << 20, 'x');
  peer.write("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(kSize) +
             "\r\n\r\n");
  for (int64_t sent = 0; sent < kSize && peer.write(piece);) sent += 1 << 20;
  return std::nullopt;
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  const base::HttpServer server(serve);
  const std::string url = server.url("/film");
  const platform::HttpClient client;
  const platform::Queue queue(QStringLiteral("receiver"));

  compare(
      "HTTP download of 1 GB", "curl",
      [&] {
        int64_t received = 0;
        const base::Signal ended;
        platform::HttpRequest request;
        request.url = QString::fromStdString(url);
        platform::HttpEvents events;
        events.data = [&](const QByteArray& piece) { received += piece.size(); };
        events.end = [&](const platform::Error&) { ended.raise(); };
        client.start(request, events, queue);
        ended.wait();
        if (received != kSize) std::abort();
      },
      [&] { run("curl -s -o /dev/null " + url); });
}
