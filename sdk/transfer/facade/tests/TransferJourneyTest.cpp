#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QProcess>

#include "base/Deployment.h"
#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"
#include "sdk/transfer/facade/RESTfulSDK.h"
#include "service/content/Content.h"

namespace {

namespace files = platform::files;
using platform::testing::runUntil;

constexpr int64_t kFilm = 20 << 20;
constexpr int kBlocks = kFilm / 524'288;

QString setting(const char* name) {
  return qEnvironmentVariable(name);
}

/// The phone's files, by their paths.
class Disk final : public RESTfulSDKDelegate {
 public:
  bool openFile(const QString& path, int64_t) override { return files::isFile(path); }
  bool closeFile(const QString&, int64_t) override { return true; }
  uint64_t getFileLength(const QString& path, int64_t) override {
    return static_cast<uint64_t>(files::size(path));
  }
  QByteArray getData(const QString& path, int64_t, uint64_t offset, uint64_t size) override {
    QByteArray data(static_cast<qsizetype>(size), '\0');
    const auto file = files::open(path, base::FileMode::read);
    data.resize(static_cast<qsizetype>(
        file->readAt(static_cast<int64_t>(offset), data.data(), size).value_or(0)));
    return data;
  }
  int64_t getAPN() override { return 1; }
  void traceLog(int, const char*, const char*, int, const QString&) override {}
};

struct Owner final : ZVUploadTaskDelegate {
  void uploadFinished(const std::shared_ptr<ZVUploadTask>&, int64_t errCode,
                      const QString&) override {
    code = errCode;
    ended.raise();
  }
  void uploadCancelled(const std::shared_ptr<ZVUploadTask>&) override { ended.raise(); }
  int64_t code = -1;
  base::Signal ended;
};

/// The phone itself: these two run in a program of their own, which the journey starts and kills.
TEST(Phone, DISABLED_Uploads) {
  const auto& sdk = RESTfulSDK::sharedInstance();
  const auto disk = std::make_shared<Disk>();
  base::Deployment settings = base::Deployment::load().value();
  const int64_t port = settings.number("upload.port");
  settings.setNumber("upload.port", 1);
  platform::setDeployment(settings);
  sdk->registContext(platform::cachesFolder(), "phone", "10.3", "5.1", "puv", disk);
  settings.setNumber("upload.port", port);  // its cloud has come back on another one
  platform::setDeployment(settings);
  const QString film = setting("JOURNEY_FILM");
  const auto owner = std::make_shared<Owner>();
  const auto task = sdk->createUploadTask(7, film, 0, "01", sdk->calcSHA(film, 0), "upload",
                                          "127.0.0.1", 80, true, owner);
  task->start();
  ASSERT_TRUE(owner->ended.wait(base::Millis(60'000)));
  EXPECT_EQ(owner->code, 0);
  // It is forgotten once its owner has been told.
  EXPECT_TRUE(base::wait([&] { return !sdk->getUploadTask(task->taskID); }, base::Millis(20'000)));
}

TEST(Phone, DISABLED_Downloads) {
  const auto& addresses = TZDownloadStrategyManager::shareInstance();
  addresses->setDownloadDirectIP(setting("JOURNEY_DIRECT"));
  addresses->setDownloadBackupIP(setting("JOURNEY_BACKUP"));
  QString path;
  platform::Error error;
  DownloadSDK::sharedInstance()->requestWithURL(
      setting("JOURNEY_URL"), "film",
      [] {
        const int64_t have = files::size(DownloadKeyCache::sharedInstance().tempFile("film"));
        return QMap<QString, QString>{{"Range", QStringLiteral("bytes=%1-").arg(have)}};
      },
      nullptr,
      [&](const QVariant& result, const auto&, const platform::Error& why, const auto&) {
        path = result.toString();
        error = why;
      });
  ASSERT_TRUE(runUntil([&] { return !path.isNull() || error; }, base::Millis(60'000)));
  EXPECT_FALSE(error) << error.domain.toStdString() << ' ' << error.code;
  EXPECT_EQ(files::read(path), files::read(setting("JOURNEY_FILM")));
}

class TransferJourney : public ::testing::Test {
 protected:
  TransferJourney() {
    EXPECT_TRUE(base::replaceFile(folder_ / "film", film_));
    base::Deployment settings;
    for (const char* name : {"upload", "statistics"}) {
      settings.setText(std::string(name) + ".host", "127.0.0.1");
      settings.setNumber(std::string(name) + ".port", server_.port());
    }
    EXPECT_TRUE(settings.save(folder_ / "deployment"));
    set("ZELVAR_DEPLOYMENT", path("deployment"));
    set("ZELVAR_PHONE", path("phone"));
    set("JOURNEY_FILM", path("film"));
  }

  QString path(const std::string& name) const {
    return QString::fromStdString((folder_ / name).string());
  }
  void set(const QString& name, const QString& value) { environment_.insert(name, value); }

  void start(QProcess& phone, const QString& test) {
    phone.setProcessEnvironment(environment_);
    phone.setProcessChannelMode(QProcess::ForwardedChannels);
    phone.start(QCoreApplication::applicationFilePath(),
                {"--gtest_also_run_disabled_tests", "--gtest_filter=Phone.DISABLED_" + test,
                 "--gtest_brief=1"});
    ASSERT_TRUE(phone.waitForStarted());
  }

  /// Kills the phone in the middle of its work, then lets it finish in a second run.
  void runTwice(const QString& test, const std::function<bool()>& isHalfWay) {
    {
      QProcess phone;
      start(phone, test);
      ASSERT_TRUE(base::wait(isHalfWay, base::Millis(60'000)));
      phone.kill();
      ASSERT_TRUE(phone.waitForFinished());
      ASSERT_EQ(phone.exitStatus(), QProcess::CrashExit) << "it was done before it was killed";
    }
    isFirstRun_ = false;
    QProcess phone;
    start(phone, test);
    ASSERT_TRUE(phone.waitForFinished(90'000));
    EXPECT_EQ(phone.exitCode(), 0);
  }

  std::optional<base::HttpResponse> answer(const base::HttpRequest& request,
                                           base::Connection& peer) {
    // In the first run there must be time for the kill.
    if (request.query("method") == "upload" && ++blocks_ > kBlocks / 2 && isFirstRun_) {
      base::wait([this] { return !isFirstRun_; }, base::Millis(60'000));
      return std::nullopt;
    }
    const base::HttpResponse response = content_.answer(request);
    if (!isFirstRun_ || !response.part) return response;
    base::FilePart piece = *response.part;
    const int64_t end = piece.from + piece.size;
    bool isOpen = peer.write(toBytes(response));
    for (; isOpen && piece.from < end; piece.from += piece.size) {
      piece.size = std::min<int64_t>(end - piece.from, 16'384);
      isOpen = peer.write("", piece);
      base::pause(base::Millis(5));
    }
    return std::nullopt;
  }

  service::ContentRights rights() {
    return {.upload =
                [this](const std::string&) {
                  return service::Upload{7, base::sha1(film_), kFilm};
                },
            .finishUpload = [](const std::string&, std::string_view) { return true; },
            .download =
                [this](const std::string&, const std::string&) {
                  return service::Download{.sha = base::sha1(film_), .size = kFilm};
                }};
  }

  const std::string film_ = base::random().bytes(kFilm);
  const base::testing::TempFolder folder_;
  std::atomic<int> blocks_ = 0;
  std::atomic<bool> isFirstRun_ = true;
  service::Content content_{folder_ / "service", rights()};
  const base::HttpServer server_{
      [this](const auto& request, auto& peer) { return answer(request, peer); }};
  QProcessEnvironment environment_ = QProcessEnvironment::systemEnvironment();
};

TEST_F(TransferJourney, AFilmGoesUpThoughTheProgramIsKilled) {
  runTwice("Uploads", [&] { return blocks_ >= kBlocks / 2; });
  EXPECT_TRUE(content_.read(base::sha1(film_)) == film_);
  EXPECT_LE(blocks_, kBlocks + 6) << "the second run goes on where the first was";
}

TEST_F(TransferJourney, AndComesDownOverAddressesThatFail) {
  content_.add(film_);
  // Nobody listens at the first address; the second breaks off half-way.
  const auto breakOff = [this](const auto& request, auto& peer) {
    const base::HttpResponse response = content_.answer(request);
    base::FilePart part = response.part.value();
    part.size = std::min(part.size, kFilm / 2);
    peer.write(toBytes(response), part);
    return std::optional<base::HttpResponse>();
  };
  const base::LoopbackServer unsteady(
      [&](base::Connection& peer) { base::HttpServer::serve(breakOff, peer); },
      base::HeldPort(0, "127.0.0.3"));
  const QString list = QStringLiteral(R"({"127": [{"ip": "%1", "port": "%2"}]})");
  set("JOURNEY_DIRECT", list.arg("127.0.0.2").arg(unsteady.port()));
  set("JOURNEY_BACKUP", list.arg("127.0.0.3").arg(unsteady.port()));
  set("JOURNEY_URL", QString::fromStdString(server_.url("/film")));
  const QString partial = path("phone") + "/home/Library/Caches/Downloading/All/film";
  runTwice("Downloads", [&] { return files::size(partial) > kFilm / 2; });
}

}  // namespace
