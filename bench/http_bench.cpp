// links: platform_net platform_foundation
//
// A download of 1 GB over loopback through the HTTP client, beside curl from the same server.
#include <QCoreApplication>
#include <cstdio>
#include <cstdlib>

#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "platform/foundation/MainQueue.h"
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

template <class Work>
double gigabytesPerSecond(const Work& work) {
  const int64_t begin = base::clock().monotonicUs();
  work();
  return static_cast<double>(kSize) / 1e3 /
         static_cast<double>(base::clock().monotonicUs() - begin);
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  const base::HttpServer server(serve);
  const std::string url = server.url("/film");
  const platform::HttpClient client;
  const platform::Queue queue(QStringLiteral("receiver"));

  double best = 0;
  double bestCurl = 0;
  for (int round = 0; round < 5; ++round) {
    bestCurl = std::max(bestCurl, gigabytesPerSecond([&] {
                          if (std::system(("curl -s -o /dev/null " + url).c_str()) != 0)
                            std::abort();
                        }));
    best = std::max(best, gigabytesPerSecond([&] {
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
                    }));
  }
  std::printf("HTTP download of 1 GB  client %.2f GB/s  curl %.2f GB/s  ratio %.2f\n", best,
              bestCurl, best / bestCurl);
}
