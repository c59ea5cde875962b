// links: sdk_link_log
#include <benchmark/benchmark.h>

#include <cstdio>

#include "base/testing/TempFolder.h"
#include "sdk/link/log/QelLogger.h"

/// Lines from several threads into the application's log, beside the same lines written to one file
/// by the standard library.

namespace {

const std::string kLine =
    "[Q:main][QelSession:402][run]:a line of the usual length, about a request\n";

std::shared_ptr<QelLogger> logger;
std::FILE* file = nullptr;
std::unique_ptr<base::testing::TempFolder> folder;

void begin(const benchmark::State&) {
  folder = std::make_unique<base::testing::TempFolder>();
  logger = std::make_shared<QelLogger>();
  logger->setLogPath((*folder / "log").string());
  file = std::fopen((*folder / "plain").c_str(), "w");
}

void end(const benchmark::State&) {
  logger->flush();
  logger = nullptr;
  std::fclose(file);
  folder = nullptr;
}

void linesLogged(benchmark::State& state) {
  for (auto _ : state) logger->log(2, kLine);
  state.SetItemsProcessed(state.iterations());
}

void linesIntoAFile(benchmark::State& state) {
  for (auto _ : state) std::fwrite(kLine.data(), 1, kLine.size(), file);
  state.SetItemsProcessed(state.iterations());
}

}  // namespace

BENCHMARK(linesIntoAFile)->Threads(4)->UseRealTime()->Setup(begin)->Teardown(end);
BENCHMARK(linesLogged)->Threads(4)->UseRealTime()->Setup(begin)->Teardown(end);
BENCHMARK_MAIN();
