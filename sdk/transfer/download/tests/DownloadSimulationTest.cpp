#include <gtest/gtest.h>

#include <cstdlib>

#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Simulation.h"
#include "base/Text.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"
#include "sdk/transfer/download/testing/InProcessDownloads.h"

namespace {

constexpr int kFiles = 12;  // more than may run at once

/// A phone that fetches files through storms, from two engines and by several callers at once, is
/// killed, and goes on.
class Storm {
 public:
  Storm(uint64_t seed, unsigned faults) : machine_(seed), faults_(faults) {
    for (int i = 0; i < kFiles; ++i) {
      std::string bytes = machine_.random().bytes(machine_.random().below(500'000));
      shas_.push_back(content_.add(bytes));
      files_.push_back(std::move(bytes));
    }
  }

  void run() {
    for (int day = 0; day < 3; ++day) {
      const auto phone = machine_.start("phone");
      machine_.call(phone, [&] { start(); });
      if (machine_.random().below(2) == 0) {
        machine_.runFor(base::Millis(machine_.random().below(1000)));
      } else {
        machine_.run();
        for (const int told : told_) EXPECT_EQ(told, 1) << "every caller hears exactly one end";
        EXPECT_TRUE(faults_ > 0 || transfers_->transfers() == kFiles) << "callers share transfers";
      }
      machine_.kill(phone);
    }
  }

 private:
  void start() {
    platform::setRootFolder(QString::fromStdString(phone_.path().string()));
    transfers_ = std::make_shared<InProcessDownloads>(
        content_,
        InProcessDownloads::Conditions{faults_, base::Millis(30), QStringLiteral("10.0.0.1:80")});
    platform::HttpClient::setSharedTransport(transfers_);
    told_.assign(4 * kFiles, 0);
    if (faults_ > 0) {
      const auto& addresses = TZDownloadStrategyManager::shareInstance();
      addresses->setDownloadDirectIP(
          QStringLiteral(R"({"zelvar": [{"ip": "10.0.0.1", "port": "80", "apn": 0}]})"));
      addresses->setDownloadBackupIP(
          QStringLiteral(R"({"zelvar": [{"ip": "10.0.0.2", "port": "80", "apn": 0}]})"));
    }
    const std::shared_ptr<DownloadSDK> engines[] = {std::make_shared<DownloadSDK>(),
                                                    std::make_shared<DownloadSDK>()};
    for (int caller = 0; caller < 4 * kFiles; ++caller) {
      const auto& engine = engines[base::random().below(2)];
      fetch(*engine, caller);
      if (faults_ == 0 || base::random().below(6) != 0) continue;
      base::mainExecutor()->postAfter(base::Millis(base::random().below(500)),
                                      [=] { engine->cancelRequestWithKey(key(caller % kFiles)); });
    }
  }

  static QString key(int file) { return QStringLiteral("film/%1.mov").arg(file); }

  void fetch(DownloadSDK& engine, int caller) {
    const int file = caller % kFiles;
    engine.requestWithURL(
        QStringLiteral("http://files.zelvar.test/%1").arg(file), key(file),
        [this, file] {
          // As the transfer tasks do: always ask for the rest.
          const QString partial = DownloadKeyCache::sharedInstance().tempFile(key(file));
          const int64_t have = platform::files::size(partial);
          return QMap<QString, QString>{{"Range", QStringLiteral("bytes=%1-").arg(have)},
                                        {"Cookie", "ticket"}};
        },
        nullptr,
        [this, caller](const auto& result, const auto&, const auto& error, const auto&) {
          ended(caller, result.toString(), error);
        });
  }

  void ended(int caller, const QString& path, const platform::Error& error) {
    EXPECT_EQ(++told_[static_cast<size_t>(caller)], 1);
    if (error) {
      EXPECT_GT(faults_, 0u) << error.domain.toStdString() << error.code;
      return;
    }
    const auto bytes = platform::files::read(path);
    EXPECT_TRUE(bytes && bytes->toStdString() == files_[static_cast<size_t>(caller % kFiles)])
        << "a broken file was handed over";
  }

  service::ContentRights rights() {
    return {.download = [this](const std::string& target,
                               const std::string& cookie) -> std::optional<service::Download> {
      const auto file = static_cast<size_t>(std::atoi(target.c_str() + 1));
      if (cookie != "ticket") return std::nullopt;
      return service::Download{.sha = shas_[file],
                               .size = static_cast<int64_t>(files_[file].size())};
    }};
  }

  const base::testing::TempFolder folder_;
  const base::testing::TempFolder phone_;
  service::Content content_{folder_.path(), rights()};
  base::Simulation machine_;
  const unsigned faults_;
  std::vector<std::string> files_;
  std::vector<std::string> shas_;
  std::shared_ptr<InProcessDownloads> transfers_;
  std::vector<int> told_;  // ends, by caller
};

TEST(DownloadSimulation, AFinishedFileIsTheServersByteForByte) {
  base::setLogHook([](const base::LogLine&) {});
  base::testing::forSeeds(20, [](uint64_t seed) { Storm(seed, seed % 4 == 0 ? 0 : 40).run(); });
  base::setLogHook(nullptr);
}

}  // namespace
