// A power cut or a bad disk has damaged one block of a file in which the phone keeps something.

#include <gtest/gtest.h>

#include <QCryptographicHash>
#include <map>
#include <ranges>

#include "app/features/clipboard/ZVClipboard.h"
#include "app/features/preview/OffsetDBManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/testing/World.h"
#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/keys/Keychain.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "sdk/analytics/TallyoEventStore.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using app::testing::Phone;
using app::testing::PhoneOptions;
using app::testing::World;
using platform::Error;
namespace fs = std::filesystem;

constexpr qsizetype kBlock = 4096;
constexpr int kItems = 60;

PhoneOptions options() {
  return {.services =
              [] {
                auto services = tasks::services();
                services.push_back(ZVClipboard::sharedInstance());
                return services;
              },
          .launched =
              [] {
                tasks::startTransfers();
                platform::photos::PhotoLibrary::shared()->setAuthorization(
                    platform::photos::Authorization::authorized);
              }};
}

/// A phone that is switched off, damaged and looked at again.
class DamagedPhone {
 public:
  explicit DamagedPhone(uint64_t seed) : world_(seed) {}
  void checkAllStores();

 private:
  enum class Costs {
    nothing,  // the cloud or the photo folder has it all, too
    whatIsHit,
    theLastOne,
    everything,  // it can be done without
  };
  /// Something that the phone keeps: how much of it there is, and how there comes to be one more.
  struct Store {
    const char* name;
    const char* file;  // part of its path
    Costs damage;
    std::function<qsizetype()> count;
    base::Block addOne;

    /// All others are filled and read offline, where nobody takes anything out of them.
    bool isOnline() const { return damage == Costs::nothing; }
  };

  struct Damage {
    const char* name;
    std::function<void(QByteArray& file, qsizetype at)> apply;
  };
  void check(const Store& store, const Damage& damage);

  qsizetype pictures() {
    return std::get<0>(phone_.await<qsizetype>([](auto done) {
      base::shared<ZelvarSDK>()->fetchFileListRecursively(
          24, [done](const ZelvarFileList& files, bool, bool finished, auto, const Error& error) {
            if (finished) done(error ? -1 : files.size());
          });
    }));
  }
  void addPicture() { world_.addFile("IMG_" + std::to_string(number_++) + ".jpg", "a picture"); }

  qsizetype albums() {
    return std::get<0>(phone_.await<qsizetype>([](auto done) {
      base::shared<ZelvarSDK>()->fetchShareAlbumList(
          [done](const ZelvarDirList& albums, bool finished, const Error& error) {
            if (finished) done(error ? -1 : albums.size());
          });
    }));
  }
  void addAlbum() {
    phone_.await<ZelvarDirPtr, Error>([this](auto done) {
      base::shared<ZelvarSDK>()->createShareAlbum(QString("album %1").arg(number_++), "", 1, done);
    });
  }

  qsizetype texts() {
    phone_.run([] { ZVClipboard::sharedInstance()->checkToLoadClipboard(); });
    world_.machine.runFor(std::chrono::seconds(2));
    return std::get<0>(phone_.await<qsizetype>([](auto done) {
      ZVClipboard::sharedInstance()->loadMessages(
          1000, [done](const RecvMsgList& items) { done(static_cast<qsizetype>(items.size())); });
    }));
  }
  void addText() {
    zelvar::ClipBoardUploadMsgReq request;
    request.mutable_msg()->set_device_id("desktop");
    request.mutable_msg()->add_items()->set_content("text " + std::to_string(number_++));
    world_.inCloud([&](service::CloudCaller& cloud) {
      cloud.ask<zelvar::ClipBoardUploadMsgRsp>(13001, request);
    });
  }

  qsizetype photos() {
    return phone_.get([] {
      return std::ssize(platform::photos::PhotoLibrary::shared()->snapshot()->cameraRoll()->assets);
    });
  }
  void addPhoto() {
    const QString folder = phone_.get(platform::photosFolder);
    platform::photos::testing::writePhoto(folder + QString("/IMG_%1.JPG").arg(number_), number_,
                                          {64, 48});
    ++number_;
  }

  qsizetype uploads() {
    return phone_.get([] { return std::ssize(ZVUploadManager::sharedInstance()->processList()); });
  }
  void addUpload() {
    phone_.run([this] {
      const QString path = platform::documentsFolder() + QString("/%1.txt").arg(number_++);
      ASSERT_TRUE(platform::files::replace(path, path.toUtf8()));
      const QByteArray folder = ZVUserManager::sharedInstance()->user()->mainkey();
      ZVUploadManager::sharedInstance()->uploadFile(path, "a document", folder, false);
    });
  }
  qsizetype notes() {
    return phone_.get([] { return ZVNoteTaskManager::sharedInstance()->unsentNewNotes().size(); });
  }
  void addNote() {
    phone_.run([this] {
      const auto note = std::make_shared<ZelvarNoteWrapper>(nullptr);
      note->saveNoteWithTitle({}, QString("note %1").arg(number_++), {});
    });
  }

  static ZelvarFilePtr fileOf(int number) {
    const auto file = std::make_shared<ZelvarFile>();
    file->setFid(QString("file %1").arg(number));
    file->setName(file->fid() + ".txt");
    file->setSha(QCryptographicHash::hash(file->name().toUtf8(), QCryptographicHash::Sha1));
    return file;
  }
  qsizetype downloads() {
    return phone_.get(
        [] { return std::ssize(ZVDownloadManager::sharedInstance()->processList()); });
  }
  void addDownload() {
    phone_.run([this] {
      ZVDownloadManager::sharedInstance()->startTask(
          std::make_shared<ZVDownloadTaskInfo>(fileOf(number_++), 0));
    });
  }

  /// How many of all numbers so far the phone finds.
  qsizetype found(const std::function<bool(int number)>& isThere) {
    return phone_.get([&] { return std::ranges::count_if(std::views::iota(0, number_), isThere); });
  }
  qsizetype links() {
    return found([](int number) {
      return !ZVLocalFileManager::sharedInstance()->sourcePath(*fileOf(number)).isNull();
    });
  }
  void addLink() {
    phone_.run([this] {
      const ZelvarFilePtr file = fileOf(number_++);
      const QString path = QString::fromStdString(sources_.path() / file->name().toStdString());
      ASSERT_TRUE(platform::files::replace(path, "a document"));
      ASSERT_TRUE(ZVLocalFileManager::saveLink(*file, platform::Url::fromFile(path)));
    });
  }
  qsizetype positions() {
    return found([](int number) {
      return OffsetDBManager::sharedInstance()->getObjectForKey(fileOf(number)->fid()) != nullptr;
    });
  }
  void addPosition() {
    phone_.run(
        [this] { OffsetDBManager::sharedInstance()->storeObject({}, fileOf(number_++)->fid()); });
  }

  qsizetype settings() {
    return found([](int number) {
      return platform::UserDefaults::standard()->boolean(fileOf(number)->fid());
    });
  }
  void addSetting() {
    phone_.run([this] {
      ASSERT_TRUE(platform::UserDefaults::standard()->set(fileOf(number_++)->fid(), true));
    });
  }
  qsizetype secrets() {
    return found([](int number) {
      const auto secret = platform::Keychain::shared()->load(fileOf(number)->fid());
      return secret.state == platform::Keychain::State::found;
    });
  }
  void addSecret() {
    phone_.run([this] {
      ASSERT_TRUE(platform::Keychain::shared()->replace(fileOf(number_++)->fid(), "secret"));
    });
  }

  qsizetype usageEvents() {
    return phone_.get([] { return std::ssize(TallyoEventStore().oldest(1000).events); });
  }
  void addUsageEvent() {
    phone_.run([this] { TallyoEventStore().add({.id = std::to_string(number_++)}); });
  }
  qsizetype chatEvents() {
    phone_.run([] { YELKGXOStore::getInstance()->launch(); });
    world_.machine.runFor(std::chrono::seconds(1));
    return phone_.get([] { return qsizetype{YELKGXOStore::getInstance()->storedEventCount()}; });
  }
  void addChatEvent() {
    phone_.run([this] {
      YELKGXOStore::getInstance()->storeEvent({.content = QString::number(number_++)});
    });
  }

  const std::vector<Store> stores_ = {
      {"lists of the cloud", "xpCloudFileDB_", Costs::nothing, [this] { return pictures(); },
       [this] { addPicture(); }},
      {"shared albums", "xpCloudShareDB_", Costs::nothing, [this] { return albums(); },
       [this] { addAlbum(); }},
      {"clipboard", "Clipboard/mini_", Costs::nothing, [this] { return texts(); },
       [this] { addText(); }},
      {"photo library", "photo-index", Costs::nothing, [this] { return photos(); },
       [this] { addPhoto(); }},
      {"uploads", "upload.db", Costs::whatIsHit, [this] { return uploads(); },
       [this] { addUpload(); }},
      {"downloads", "download.db", Costs::whatIsHit, [this] { return downloads(); },
       [this] { addDownload(); }},
      {"notes", "note.db", Costs::whatIsHit, [this] { return notes(); }, [this] { addNote(); }},
      {"sources of uploads", "uploadlink.db", Costs::whatIsHit, [this] { return links(); },
       [this] { addLink(); }},
      {"scroll positions", "preview.db", Costs::whatIsHit, [this] { return positions(); },
       [this] { addPosition(); }},
      {"settings", "preferences", Costs::theLastOne, [this] { return settings(); },
       [this] { addSetting(); }},
      {"keychain", "keychain", Costs::theLastOne, [this] { return secrets(); },
       [this] { addSecret(); }},
      {"usage events", ".analytics.db", Costs::everything, [this] { return usageEvents(); },
       [this] { addUsageEvent(); }},
      {"events of the chat app", "gxo_analysis.db", Costs::everything,
       [this] { return chatEvents(); }, [this] { addChatEvent(); }},
  };

  /// With the content of the other.
  static void replaceFolder(const fs::path& folder, const fs::path& other) {
    for (const auto& each : fs::directory_iterator(folder)) fs::remove_all(each);
    fs::copy(other, folder, fs::copy_options::recursive);
    for (const auto& each : fs::recursive_directory_iterator(other)) {
      if (each.is_regular_file())
        fs::last_write_time(folder / each.path().lexically_relative(other), each.last_write_time());
    }
  }
  /// The original where a copy is as large.
  QString largestFile(const std::string& partOfPath) {
    std::map<std::pair<uintmax_t, std::ptrdiff_t>, std::string> found;
    for (const auto& each : fs::recursive_directory_iterator(phone_.folder())) {
      const std::string path = each.path().string();
      if (each.is_regular_file() && path.find(partOfPath) != std::string::npos)
        found[{each.file_size(), -std::ssize(path)}] = path;
    }
    return QString::fromStdString(found.rbegin()->second);
  }

  void start(bool isOnline) {
    if (phone_.isRunning()) phone_.kill();
    world_.setOnline(isOnline);
    phone_.start();
    world_.machine.runFor(std::chrono::seconds(10));
  }

  const base::testing::QuietLog quiet_;
  /// Of uploads. Copied back with the phone, they would count as edited.
  const base::testing::TempFolder sources_;
  World world_;
  Phone& phone_ = world_.addPhone(options());
  int number_ = 0;
};

void DamagedPhone::checkAllStores() {
  const Damage damages[] = {
      {"overwritten",
       [](auto& file, auto at) { file.replace(at, kBlock, QByteArray(kBlock, '!')); }},
      {"emptied", [](auto& file, auto at) { file.replace(at, kBlock, QByteArray(kBlock, 0)); }},
      {"cut", [](auto& file, auto at) { file.truncate(at); }},
  };
  const base::testing::TempFolder whole;
  for (const Store& store : stores_) {
    for (int i = 0; i < kItems; ++i) store.addOne();
    store.count();
    start(store.isOnline());  // moves what the stores have in journals into their files
    phone_.kill();
    replaceFolder(whole.path(), phone_.folder());
    for (const Damage& damage : damages) {
      SCOPED_TRACE(std::string(store.name) + " " + damage.name);
      check(store, damage);
      phone_.kill();
      replaceFolder(phone_.folder(), whole.path());
    }
    phone_.start();
  }
}

void DamagedPhone::check(const Store& store, const Damage& damage) {
  start(store.isOnline());
  const qsizetype before = store.count();
  EXPECT_GE(before, kItems);
  phone_.kill();
  const QString path = largestFile(store.file);
  QByteArray content = platform::files::read(path).value();
  const qsizetype size = content.size();
  const auto blocks = static_cast<uint64_t>((size + kBlock - 1) / kBlock);
  const auto at = static_cast<qsizetype>(world_.machine.random().below(blocks)) * kBlock;
  damage.apply(content, at);
  ASSERT_TRUE(platform::files::replace(path, content));

  start(store.isOnline());
  qsizetype left = store.count();
  const qsizetype hit = content.size() < size ? size - at : kBlock;
  const qsizetype neighbours = 10;  // they share a block of the store with what is hit
  const std::map<Costs, qsizetype> expected = {
      {Costs::nothing, before},
      {Costs::whatIsHit, before * (size - hit) / size - neighbours},
      {Costs::theLastOne, before - 1},
      {Costs::everything, 0}};
  EXPECT_GE(left, expected.at(store.damage));

  const auto countWithOneMore = [&] {
    store.addOne();
    store.count();
    start(store.isOnline());
    return store.count();
  };
  qsizetype after = countWithOneMore();
  const bool hasNoticedItLate = store.damage == Costs::everything && after == 0;
  if (hasNoticedItLate) {
    left = 0;
    after = countWithOneMore();
  }
  EXPECT_EQ(after, left + 1);
}

TEST(Damage, OfOneBlockHidesNothingElseAndStopsNothing) {
  base::testing::forSeeds(1, [](uint64_t seed) { DamagedPhone(seed).checkAllStores(); });
}

}  // namespace
