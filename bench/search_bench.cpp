// links: app_search sdk_cloud_facade_testing platform_foundation
//
// From a key to its results among 100,000 cached files, beside SQLite's query alone on the same
// database, and the cost of ten quick keys.
#include <QCoreApplication>
#include <cstdio>

#include "app/features/search/LocalSearch.h"
#include "base/Database.h"
#include "bench/Measure.h"
#include "bench/ReadyService.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"

namespace {

const int kRounds = roundsOr(5);

std::filesystem::path databaseIn(const std::filesystem::path& folder) {
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
    if (file.path().extension() == ".db") return file.path();
  }
  std::abort();
}

double queryAlone(SQLite::Database& database, const QString& text) {
  return seconds([&] {
    SQLite::Statement rows(database, "SELECT * FROM table_file WHERE name LIKE ? ESCAPE '^'");
    rows.bind(1, "%" + text.toStdString() + "%");
    while (rows.executeStep()) continue;
  });
}

struct Typist {
  /// Seconds until the first results of the last text.
  double type(const QStringList& texts) {
    return seconds([&] {
      for (const QString& text : texts) search->search(text);
      awaitAnswer();
    });
  }
  void awaitAnswer() {
    for (found.reset(); !found;) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }

  std::optional<ListSection> found;
  const std::shared_ptr<LocalSearch> search = std::make_shared<LocalSearch>(
      [this](ListSection items, const platform::Error&) { found = std::move(items); });
};

template <class Measure>
double bestMs(const Measure& measure) {
  double best = 1e9;
  for (int round = 0; round < kRounds; ++round) best = std::min(best, measure());
  return best * 1000;
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  const auto service = std::make_shared<ReadyService>();
  const auto context = facade::testing::appContextOver(service);
  const auto sdk = base::shared<ZelvarSDK>();
  sdk->setContext(context);
  untilFinished<2>([&](auto block) { sdk->fetchFileListRecursively(kCategory, block); });

  Typist typist;
  typist.type({"all pages are written by now"});
  SQLite::Database database(databaseIn(service->getCachePath()).string());
  for (const QString text : {"g", "777", "54321.jpg", "nothing"}) {
    const double ours = bestMs([&] { return typist.type({text}); });
    printRatio("search for " + text.toStdString(), "ms", ours, "SQLite alone, all rows",
               bestMs([&] { return queryAlone(database, text); }));
  }

  QStringList keys;
  for (int length = 1; length <= 10; ++length) keys << QString("54321.jpg?").left(length);
  const int before = typist.search->queryCount();
  const double quick = bestMs([&] { return typist.type(keys); });
  std::printf("ten keys at once: %.1f ms, %d queries\n", quick,
              (typist.search->queryCount() - before) / kRounds);

  const double whole = typist.type({"g"}) + seconds([&] { typist.awaitAnswer(); });
  std::printf("all %zu rows of \"g\", with the pause before them: %.0f ms\n", typist.found->size(),
              whole * 1000);
}
