// links: sdk_link_log
//
// Lines from several threads into the application's log, beside the same lines written to one file
// by the standard library.
#include <thread>

#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "sdk/link/log/QelLogger.h"

namespace {

constexpr int kThreads = 4;
constexpr int kLines = 500'000;
const std::string kLine =
    "[Q:main][QelSession:402][run]:a line of the usual length, about a request\n";

template <class Write>
void writeLines(const Write& write) {
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < kThreads; ++thread) {
    threads.emplace_back([&] {
      for (int line = 0; line < kLines; ++line) write();
    });
  }
}

}  // namespace

int main() {
  const base::testing::TempFolder folder;
  QelLogger logger;
  logger.setLogPath((folder / "log").string());
  std::FILE* const file = std::fopen((folder / "plain").c_str(), "w");
  compare(
      "lines logged by four threads", "written to one file",
      [&] { writeLines([&] { logger.log(2, kLine); }); },
      [&] { writeLines([&] { std::fwrite(kLine.data(), 1, kLine.size(), file); }); });
  logger.flush();
  std::fclose(file);
}
