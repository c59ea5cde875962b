#pragma once

#include <gtest/gtest.h>

#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/testing/World.h"
#include "base/testing/QuietLog.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/cloud/model/ZelvarNote.h"

using namespace std::chrono_literals;
using Network = platform::NetworkFacts::Status;
using Status = ZVTaskStatus;

/// A signed-in phone with the three task managers and the service, driven from the test's thread.
class TaskPhone {
 public:
  explicit TaskPhone(uint64_t seed = 1, unsigned transferFaults = 0);

  // Inside the phone's process.
  static ZVDownloadManager& downloads() { return *ZVDownloadManager::sharedInstance(); }
  static ZVUploadManager& uploads() { return *ZVUploadManager::sharedInstance(); }
  static ZVNoteTaskManager& notes() { return *ZVNoteTaskManager::sharedInstance(); }

  template <class Manager>
  ZVTaskInfoList unfinished() {
    return phone.get([] { return Manager::sharedInstance()->processList(); });
  }
  template <class Manager>
  ZVTaskInfoList finished() {
    return phone.get([] { return Manager::sharedInstance()->finishList(); });
  }
  /// Until the lists are loaded and none of their tasks waits or runs.
  void settle();
  /// Throws when it never holds.
  void runUntil(const std::function<bool()>& condition);
  void setNetwork(Network status);

  /// Different for each number.
  static std::string content(int number, size_t size);
  /// Empty when there is no such file.
  static std::string read(const QString& path);
  static QByteArray sha(const std::string& content);

  ZelvarFilePtr cloudFile(const QString& name, const std::string& content);
  ZVTaskInfoPtr download(const ZelvarFilePtr& file, int32_t flags = 0);
  std::string localCopy(const ZelvarFilePtr& file);
  /// What the service lists in a folder of the current user; null is the main one.
  ZelvarFileList listing(QByteArray dirkey = {});

  /// In the app's documents.
  QString localFile(const QString& name, const std::string& content);
  /// Put files into the photo library and give their paths.
  QString addPhoto(int number);
  QString addVideo();
  ZVAssetInfoPtr asset(const QString& path);
  QStringList compressedFiles();

  /// As the editor caches it.
  QString notePicture(int number);
  /// With their bodies.
  ZelvarNoteList cloudNotes();

  const base::testing::QuietLog quiet;
  app::testing::World world;
  app::testing::Phone& phone;
};

class TaskTest : public TaskPhone, public ::testing::Test {};
