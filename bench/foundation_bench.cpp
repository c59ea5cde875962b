// links: platform_foundation
//
// What everything else stands on, each beside what bare calls reach: digests of a large file,
// blocks from one queue to another, settings, archives.
#include <QFile>
#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <thread>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Archive.h"

namespace {

/// The best of some rounds of each, in turn, so that a busy machine slows both.
template <class Work, class Limit>
void compare(const char* what, double amount, const Work& work, const char* limitName,
             const Limit& limit) {
  double best = 0;
  double bestLimit = 0;
  for (int round = roundsOr(5); round > 0; --round) {
    best = std::max(best, amount / seconds(work));
    bestLimit = std::max(bestLimit, amount / seconds(limit));
  }
  printRatio(what, "/s", best, limitName, bestLimit);
}

void measureDigests(const base::testing::TempFolder& folder) {
  constexpr size_t kPiece = 64 << 20;
  constexpr int kPieces = 16;
  std::string piece(kPiece, '\0');
  base::random().fill(piece.data(), piece.size());
  const auto path = folder / "film";
  {
    const auto file = base::File::open(path, base::FileMode::write);
    for (int i = 0; i < kPieces; ++i)
      if (!file->write(piece)) std::abort();
  }
  compare(
      "megabytes of 1 GB, both digests", kPieces * kPiece / 1e6, [&] { base::digestFile(path); },
      "digests alone",
      [&] {
        base::Md5 md5;
        base::Sha1 sha1;
        for (int i = 0; i < kPieces; ++i) md5.add(piece);
        for (int i = 0; i < kPieces; ++i) sha1.add(piece);
        md5.finish();
        sha1.finish();
      });
}

/// Two threads, a list and a lock.
void passPlainly(int count) {
  std::mutex mutex;
  std::condition_variable changed;
  std::deque<std::function<void()>> blocks;
  int ran = 0;
  std::thread receiver([&] {
    std::unique_lock lock(mutex);
    while (ran < count) {
      changed.wait(lock, [&] { return !blocks.empty(); });
      const auto block = std::move(blocks.front());
      blocks.pop_front();
      lock.unlock();
      block();
      lock.lock();
    }
  });
  for (int i = 0; i < count; ++i) {
    {
      std::lock_guard lock(mutex);
      blocks.emplace_back([&] { ++ran; });
    }
    changed.notify_one();
  }
  receiver.join();
}

void measureQueues() {
  constexpr int kBlocks = 1'000'000;
  const platform::Queue from("from");
  const platform::Queue to("to");
  compare(
      "blocks from queue to queue", kBlocks,
      [&] {
        int ran = 0;
        from.sync([&] {
          for (int i = 0; i < kBlocks; ++i) to.async([&] { ++ran; });
        });
        to.sync([] {});
      },
      "list and lock", [] { passPlainly(kBlocks); });
}

void measureDefaults(const base::testing::TempFolder& folder) {
  constexpr int kSettings = 1000;
  const auto path = folder / "preferences";
  platform::UserDefaults defaults(QString::fromStdString(path.string()));
  for (int i = 0; i < 300; ++i) defaults.set(QString("10001_setting %1").arg(i), "some value");
  const std::string bytes = *base::readFile(path);
  int64_t number = 0;
  compare(
      "settings written, 300 in the file", kSettings,
      [&] {
        for (int i = 0; i < kSettings; ++i) defaults.set("10001_counter", qlonglong{++number});
      },
      "files replaced",
      [&] {
        for (int i = 0; i < kSettings; ++i) {
          if (!base::replaceFile(folder / "plain", bytes, base::Durable::process)) std::abort();
        }
      });
}

void measureArchives(const base::testing::TempFolder& folder) {
  constexpr int kTexts = 100'000;
  QSet<QString> ids;
  for (int i = 0; i < kTexts; ++i) ids << QString("8F6C21D0-%1/L0/001").arg(i, 12, 10, QChar('0'));
  const QVariant value = QVariant::fromValue(ids);
  const QByteArray bytes = platform::Archive::write(value);
  const auto copy = [&] {
    QSet<QString> copies;
    copies.reserve(kTexts);
    for (const QString& id : ids) copies << QString::fromLatin1(id.toLatin1());
  };
  compare(
      "texts of a set archived to a file", kTexts,
      [&] {
        const QByteArray archive = platform::Archive::write(value);
        if (!base::replaceFile(folder / "ids", archive.toStdString(), base::Durable::process))
          std::abort();
      },
      "copied", copy);
  compare(
      "texts of a set read back", kTexts, [&] { platform::Archive::read<>(bytes); }, "copied",
      copy);
}

}  // namespace

int main() {
  const base::testing::TempFolder folder;
  measureDigests(folder);
  measureQueues();
  measureDefaults(folder);
  measureArchives(folder);
}
