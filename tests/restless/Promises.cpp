#include "tests/restless/Promises.h"

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Process.h"
#include "sdk/cloud/model/ZelvarHtml.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace restless {
namespace {

struct TaskObserver : platform::Observer {};

constexpr int kCopyFromSharedFolder = 245231;
constexpr int kClearBin = 2710;
constexpr int kDeleteNote = 14002;
constexpr int kModifyNote = 14003;

/// Saving changes addresses of pictures, and the like.
std::string textOf(const QString& html) {
  static const QRegularExpression tags("<[^>]*>|&nbsp;|\\s");
  return QString(html).remove(tags).toStdString();
}

}  // namespace

void Promises::listen(std::function<uint64_t()> user) {
  const auto& observer = base::shared<TaskObserver>();
  observer->observe(kCloudTaskStatusChangedNotification,
                    [this, user](const auto& note) { taskChanged(note, user()); });
  observer->observe(kNoteUploadSuccessNotification,
                    [this, user](const auto& note) { noteSaved(note, user()); });
}

void Promises::noteSaved(const platform::Notification& notification, uint64_t user) {
  const auto note = notification.object.as<ZelvarNote>();
  if (!note) return;
  const QString html = note->htmlText() ? note->htmlText()->noteHtmlContent() : QString();
  notes_[user][note->fid().toStdString()] = {note->name().toStdString(), textOf(html)};
}

void Promises::taskChanged(const platform::Notification& notification, uint64_t user) {
  const auto task =
      std::dynamic_pointer_cast<ZVUploadTaskInfo>(notification.object.as<ZVTaskInfo>());
  if (!task || task->uploadChannel() == ZVUploadChannel::shareAlbum) return;
  const std::string name = task->fileName().toStdString();
  uploads_[{user, name}].insert(task->taskId());
  if (task->status() != ZVTaskStatus::finished || !task->file()) return;
  confirmed_.push_back(
      {user, task->file()->fid().toStdString(), name, task->file()->sha().toStdString()});
}

void Promises::addOriginal(const std::filesystem::path& path) {
  originals_[path] = base::readFile(path).value();
}

bool Promises::hasOtherPhotos(const std::filesystem::path& folder) const {
  if (!std::filesystem::exists(folder)) return false;
  const std::filesystem::recursive_directory_iterator entries(folder);  // with the trash
  return std::ranges::any_of(entries, [&](const auto& entry) {
    return entry.is_regular_file() && !originals_.contains(folder / entry.path().filename());
  });
}

void Promises::addCloudFiles(uint64_t user) {
  for (const auto& [id, file] : cloudOf(user).files()) known_[user][id] = file.name;
}

void Promises::checkConfirmed() {
  for (const Confirmed& each : std::exchange(confirmed_, {})) {
    known_[each.user][each.id] = each.name;
    const auto files = cloudOf(each.user).files();
    const auto file = files.find(each.id);
    if (file == files.end()) {
      // The person may have deleted it at once. At the end it has to come back from the bin.
      if (cloudOf(each.user).mayHaveInBin(each.id)) continue;
      ADD_FAILURE() << "the app confirmed " << each.name << " (" << each.id
                    << "), which the service does not have";
      continue;
    }
    const auto content = world_.home.content().read(file->second.sha);
    EXPECT_TRUE(file->second.sha == each.sha && content && base::sha1(*content) == each.sha)
        << each.name << " has another content at the service";
  }
}

void Promises::countRequests() {
  for (const service::SeenRequest& each : world_.home.faults().requests()) {
    if (each.command.starts_with("zelvar.")) ++requests_[each.command];
  }
  world_.home.faults().clear();
}

size_t Promises::requestsFor(int command) const {
  size_t count = 0;
  for (const auto& [name, times] : requests_) {
    if (name.ends_with('.' + std::to_string(command))) count += times;
  }
  return count;
}

void Promises::checkOnce() {
  const size_t copied = requestsFor(kCopyFromSharedFolder);
  // Without the number that a second file of the name gets.
  const auto stemOf = [](const std::string& name) {
    return name.substr(0, name.find_first_of("(."));
  };
  std::map<uint64_t, std::map<std::string, size_t>> sent;
  for (const auto& [key, tasks] : uploads_) sent[key.first][stemOf(key.second)] += tasks.size();
  for (const auto& [user, stems] : sent) {
    std::map<std::string, size_t> copies;
    for (const auto& [id, file] : cloudOf(user).files()) ++copies[stemOf(file.name)];
    for (const auto& [stem, count] : stems) {
      // One that was renamed in the cloud, saved to the phone and sent again is there twice.
      if (!stem.starts_with("IMG_")) continue;
      EXPECT_LE(copies[stem], count + copied) << stem << " is at the service too often";
    }
  }
}

void Promises::checkOriginals() const {
  for (const auto& [path, content] : originals_) {
    const auto trashed = path.parent_path() / ".trash" / path.filename();
    const auto now = base::readFile(std::filesystem::exists(path) ? path : trashed);
    EXPECT_TRUE(now == content) << path << " was changed";
  }
}

void Promises::checkNotes() {
  for (const auto& [user, saved] : notes_) {
    const auto notes = cloudOf(user).notes();
    const auto isThere = [&](const std::string& id, const SavedNote& note) {
      const auto isIt = [&](const auto& found) {
        return found.second.title == note.title &&
               textOf(QString::fromStdString(found.second.html)) == note.text;
      };
      const auto known = notes.find(id);
      if (known != notes.end()) return isIt(*known);
      // Under the phone's own id until it hears of the service's, under which later versions come.
      return std::ranges::any_of(notes, isIt) || requestsFor(kModifyNote) > 0;
    };
    for (const auto& [id, note] : saved) {
      EXPECT_TRUE(isThere(id, note) || requestsFor(kDeleteNote) > 0)
          << "the app saved the note " << note.title << ": " << note.text
          << ", and the service has " << ::testing::PrintToString(notes.size()) << " others";
    }
  }
}

void Promises::checkNothingLost() {
  if (requestsFor(kClearBin) > 0) return;
  for (const auto& [user, files] : known_) {
    cloudOf(user).emptyBinIntoFolders();
    const auto found = cloudOf(user).files();
    for (const auto& [id, name] : files) EXPECT_TRUE(found.contains(id)) << name << " is lost";
  }
}

}  // namespace restless
