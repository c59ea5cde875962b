#pragma once

#include <map>
#include <set>

#include "app/testing/World.h"
#include "platform/foundation/NotificationCenter.h"

namespace restless {

/// Keeps account of what the app tells the person to be safe, and of the person's originals, and
/// compares the service and the disk with that. Drive it from the test's thread.
class Promises {
 public:
  explicit Promises(app::testing::World& world) : world_(world) {}

  /// In each new process of the phone. `user` tells who is signed in.
  void listen(std::function<uint64_t()> user);
  /// The files whose content must stay. They may move to the trash.
  void addOriginal(const std::filesystem::path& path);

  /// Counts what the person has copied from shared folders, before the service forgets it.
  void countCopies();

  /// What was confirmed since the last call is at the service.
  void checkConfirmed();
  /// Of each upload, the service has one copy at most.
  void checkOnce();
  void checkOriginals() const;

 private:
  struct Confirmed {
    uint64_t user;
    std::string id;
    std::string name;
    bool isNote = false;
  };
  struct CloudFile {
    std::string name;
    std::string sha;
  };

  void taskChanged(const platform::Notification& notification, uint64_t user);
  std::map<std::string, CloudFile> filesOf(uint64_t user);
  /// Their titles.
  std::set<std::string> notesOf(uint64_t user);

  app::testing::World& world_;
  std::vector<Confirmed> confirmed_;
  /// The tasks that sent a photo, by user and name.
  std::map<std::pair<uint64_t, std::string>, std::set<QString>> uploads_;
  size_t copied_ = 0;
  std::map<std::filesystem::path, std::string> originals_;
};

}  // namespace restless
