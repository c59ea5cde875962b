// links: sdk_transfer_download service_content
//
// Downloads of 1 GB and of 1,000 small files from the content service over loopback, beside curl
// from the same service in the same run.
#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <QCoreApplication>

#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "service/content/Content.h"

namespace {

constexpr int64_t kFilm = 1 << 30;
constexpr int kFiles = 1000;

/// Fetches all at once, as a full transfer list does, and waits for the last.
void download(const std::string& url, int first, int count) {
  int ended = 0;
  for (int i = first; i < first + count; ++i) {
    DownloadSDK::sharedInstance()->requestWithURL(
        QString::fromStdString(url + std::to_string(i)), QString::number(i), nullptr, nullptr,
        [&](const auto&, const auto&, const platform::Error& error, const auto&) {
          if (error) std::abort();
          ++ended;
        });
  }
  while (ended < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

/// The service in a program of its own, so that its memory and time are not ours. Gives its port
/// and ends with us.
uint16_t startService(const std::filesystem::path& folder) {
  int pipe[2];
  if (::pipe(pipe) != 0) std::abort();
  if (fork() != 0) {
    uint16_t port = 0;
    if (read(pipe[0], &port, sizeof port) != sizeof port) std::abort();
    return port;
  }
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  std::vector<service::Download> files;  // the film, then the small ones
  service::Content content(folder, {.download = [&](const std::string& target, const std::string&) {
                             return std::optional(files[std::stoul(target.substr(1))]);
                           }});
  const std::string piece = base::random().bytes(1 << 20);
  std::string film;
  film.reserve(kFilm);
  while (film.size() < kFilm) film += piece;
  files.push_back({.sha = content.add(film), .size = kFilm});
  for (int i = 0; i < kFiles; ++i) {
    files.push_back({.sha = content.add(base::random().bytes(10'000)), .size = 10'000});
  }
  const base::HttpServer server(
      [&](const auto& request, auto&) { return content.answer(request); });
  const uint16_t port = server.port();
  if (write(pipe[1], &port, sizeof port) != sizeof port) std::abort();
  for (;;) pause();
}

}  // namespace

int main(int argc, char** argv) {
  const base::testing::TempFolder folder;
  const std::string url =
      "http://127.0.0.1:" + std::to_string(startService(folder / "service")) + "/";
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  platform::setRootFolder(QString::fromStdString((folder / "phone").string()));
  const std::string target = (folder / "curl").string();

  compare(
      "download of 1 GB", "curl", [&] { download(url, 0, 1); },
      [&] { run("curl -s -o " + target + " " + url + "0"); });
  compare(
      "1,000 files of 10 KB", "curl", [&] { download(url, 1, kFiles); },
      [&] {
        run("curl -s '" + url + "[1-" + std::to_string(kFiles) + "]' -o '" + target + "-#1'");
      });
  std::printf("memory %.0f MB\n", megabytes());
}
