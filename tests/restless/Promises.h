#pragma once

#include <map>
#include <set>

#include "app/testing/World.h"
#include "platform/foundation/NotificationCenter.h"
#include "tests/restless/CloudContents.h"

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
  /// Whether the folder has photos that are no originals.
  bool hasOtherPhotos(const std::filesystem::path& folder) const;

  /// What the user has in the cloud now has to stay.
  void addCloudFiles(uint64_t user);

  /// Counts what the phone has asked for since the last call. Ends the planted faults.
  void countRequests();
  /// By command.
  const std::map<std::string, size_t>& requests() const { return requests_; }

  /// What was confirmed since the last call is at the service.
  void checkConfirmed();
  /// Of each upload, the service has one copy at most.
  void checkOnce();
  void checkOriginals() const;
  /// Once all is saved, the notes are at the service as they were saved last.
  void checkNotes();
  /// All files are where the user can find them, unless the recycle bin was cleared. Moves what
  /// lies there, so this comes last.
  void checkNothingLost();

 private:
  struct Confirmed {
    uint64_t user;
    std::string id;
    std::string name;
    std::string sha;
  };
  struct SavedNote {
    std::string title;
    std::string text;
  };

  void taskChanged(const platform::Notification& notification, uint64_t user);
  void noteSaved(const platform::Notification& notification, uint64_t user);
  CloudContents cloudOf(uint64_t user) { return {world_, user}; }
  size_t requestsFor(int command) const;

  app::testing::World& world_;
  std::vector<Confirmed> confirmed_;
  /// The tasks that sent a photo, by user and name.
  std::map<std::pair<uint64_t, std::string>, std::set<QString>> uploads_;
  std::map<std::string, size_t> requests_;
  /// The last version that was confirmed, by user and id.
  std::map<uint64_t, std::map<std::string, SavedNote>> notes_;
  /// Ids and names.
  std::map<uint64_t, std::map<std::string, std::string>> known_;
  std::map<std::filesystem::path, std::string> originals_;
};

}  // namespace restless
