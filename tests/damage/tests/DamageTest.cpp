// A power cut or a bad disk has damaged one block of a file in which the phone keeps something.

#include <gtest/gtest.h>

#include "app/features/clipboard/ZVClipboard.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/testing/World.h"
#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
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
  /// Something that the phone keeps: how much of it there is, and how there comes to be one more.
  struct Store {
    const char* name;
    const char* file;  // part of its path
    /// The cloud or the photo folder has it all, too. Else it waits on the phone alone, offline.
    bool isCopy;
    std::function<qsizetype()> count;
    base::Block addOne;
  };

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

  const std::vector<Store> stores_ = {
      {"lists of the cloud", "xpCloudFileDB_", true, [this] { return pictures(); },
       [this] { addPicture(); }},
      {"shared albums", "xpCloudShareDB_", true, [this] { return albums(); },
       [this] { addAlbum(); }},
      {"clipboard", "Clipboard/mini_", true, [this] { return texts(); }, [this] { addText(); }},
      {"photo library", "photo-index", true, [this] { return photos(); }, [this] { addPhoto(); }},
      {"uploads", "upload.db", false, [this] { return uploads(); }, [this] { addUpload(); }},
      {"notes", "note.db", false, [this] { return notes(); }, [this] { addNote(); }},
  };

  /// With the content of the other.
  static void replaceFolder(const fs::path& folder, const fs::path& other) {
    for (const auto& each : fs::directory_iterator(folder)) fs::remove_all(each);
    fs::copy(other, folder, fs::copy_options::recursive);
  }
  QString largestFile(const std::string& partOfPath) {
    std::pair<uintmax_t, std::string> largest;
    for (const auto& each : fs::recursive_directory_iterator(phone_.folder())) {
      if (!each.is_regular_file() || each.path().string().find(partOfPath) == std::string::npos)
        continue;
      largest = std::max(largest, {each.file_size(), each.path().string()});
    }
    return QString::fromStdString(largest.second);
  }

  void start(bool isOnline) {
    if (phone_.isRunning()) phone_.kill();
    world_.setOnline(isOnline);
    phone_.start();
    world_.machine.runFor(std::chrono::seconds(10));
  }

  const base::testing::QuietLog quiet_;
  World world_;
  Phone& phone_ = world_.addPhone(options());
  int number_ = 0;
};

void DamagedPhone::checkAllStores() {
  const struct {
    const char* name;
    std::function<void(QByteArray& file, qsizetype at)> apply;
  } damages[] = {
      {"overwritten",
       [](auto& file, auto at) { file.replace(at, kBlock, QByteArray(kBlock, '!')); }},
      {"emptied", [](auto& file, auto at) { file.replace(at, kBlock, QByteArray(kBlock, 0)); }},
      {"cut", [](auto& file, auto at) { file.truncate(at); }},
  };
  const base::testing::TempFolder whole;
  for (const Store& store : stores_) {
    for (int i = 0; i < kItems; ++i) store.addOne();
    store.count();
    start(store.isCopy);  // moves what the stores have in journals into their files
    phone_.kill();
    replaceFolder(whole.path(), phone_.folder());
    for (const auto& damage : damages) {
      SCOPED_TRACE(std::string(store.name) + " " + damage.name);
      start(store.isCopy);
      const qsizetype before = store.count();
      EXPECT_GE(before, kItems);
      phone_.kill();
      replaceFolder(phone_.folder(), whole.path());
      const QString path = largestFile(store.file);
      QByteArray content = platform::files::read(path).value();
      const qsizetype size = content.size();
      const auto blocks = static_cast<uint64_t>((size + kBlock - 1) / kBlock);
      const auto at = static_cast<qsizetype>(world_.machine.random().below(blocks)) * kBlock;
      damage.apply(content, at);
      ASSERT_TRUE(platform::files::replace(path, content));

      start(store.isCopy);
      const qsizetype left = store.count();
      // A journal is read in pieces of 32 KB, a table in blocks that share ours.
      const qsizetype hit = content.size() < size ? size - at : qsizetype{32} << 10;
      const qsizetype neighbours = 10;
      EXPECT_GE(left, store.isCopy ? before : before * (size - hit) / size - neighbours);
      store.addOne();
      store.count();
      start(store.isCopy);
      EXPECT_EQ(store.count(), left + 1);
      phone_.kill();
      replaceFolder(phone_.folder(), whole.path());
    }
    phone_.start();
  }
}

TEST(Damage, OfOneBlockHidesNothingElseAndStopsNothing) {
  for (int seed = 1; seed <= base::testing::seeds(1) && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    DamagedPhone(static_cast<uint64_t>(seed)).checkAllStores();
  }
}

}  // namespace
