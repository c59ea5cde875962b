#include "tests/restless/tests/Promises.h"

#include "app/common/NotificationNames.h"
#include "app/tasks/records/ZVUploadTaskInfo.h"
#include "base/Files.h"
#include "base/Process.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"

namespace restless {
namespace {

struct TaskObserver : platform::Observer {};

}  // namespace

void Promises::listen(std::function<uint64_t()> user) {
  const auto& observer = base::shared<TaskObserver>();
  observer->observe(kCloudTaskStatusChangedNotification,
                    [this, user](const auto& note) { taskChanged(note, user()); });
  observer->observe(kNoteUploadSuccessNotification, [this, user](const auto& notification) {
    const auto note = notification.object.template as<ZelvarNote>();
    if (!note) return;
    confirmed_.push_back({user(), note->fid().toStdString(), note->name().toStdString(), true});
  });
}

void Promises::taskChanged(const platform::Notification& notification, uint64_t user) {
  const auto task =
      std::dynamic_pointer_cast<ZVUploadTaskInfo>(notification.object.as<ZVTaskInfo>());
  if (!task || task->uploadChannel() == ZVUploadChannel::shareAlbum) return;
  const std::string name = task->fileName().toStdString();
  uploads_[{user, name}].insert(task->taskId());
  if (task->status() != ZVTaskStatus::finished || !task->file()) return;
  confirmed_.push_back({user, task->file()->fid().toStdString(), name});
}

void Promises::addOriginal(const std::filesystem::path& path) {
  originals_[path] = base::readFile(path).value();
}

std::map<std::string, Promises::CloudFile> Promises::filesOf(uint64_t user) {
  std::map<std::string, CloudFile> found;
  const auto list = [&](service::CloudCaller& cloud) {
    std::vector<std::string> folders{cloud.root()};
    while (!folders.empty()) {
      zelvar::DiskDirFileInfoListMsgReq request;
      request.set_dirkey(folders.back());
      request.set_load_type(1);
      folders.pop_back();
      const auto reply = cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      for (const auto& dir : reply.dirs()) folders.push_back(dir.dirkey());
      for (const auto& file : reply.files()) {
        found[file.file_id()] = {file.file_name(), file.sha()};
      }
    }
  };
  world_.inCloud(list, user);
  return found;
}

std::set<std::string> Promises::notesOf(uint64_t user) {
  std::set<std::string> titles;
  const auto list = [&](service::CloudCaller& cloud) {
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(1000);
    const auto reply = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
    for (const auto& note : reply.notes()) titles.insert(note.basic_info().title());
  };
  world_.inCloud(list, user);
  return titles;
}

void Promises::checkConfirmed() {
  for (const Confirmed& each : std::exchange(confirmed_, {})) {
    const bool isThere =
        each.isNote ? notesOf(each.user).contains(each.name) : filesOf(each.user).contains(each.id);
    EXPECT_TRUE(isThere) << "the app confirmed " << each.name << " (" << each.id
                         << "), which the service does not have";
  }
}

void Promises::countCopies() {
  copied_ += world_.home.access().faults().count(".245231");
}

void Promises::checkOnce() {
  countCopies();
  // Without the number that a second file of the name gets.
  const auto stemOf = [](const std::string& name) {
    return name.substr(0, name.find_first_of("(."));
  };
  std::map<uint64_t, std::map<std::string, size_t>> sent;
  for (const auto& [key, tasks] : uploads_) sent[key.first][stemOf(key.second)] += tasks.size();
  for (const auto& [user, stems] : sent) {
    std::map<std::string, size_t> copies;
    for (const auto& [id, file] : filesOf(user)) ++copies[stemOf(file.name)];
    for (const auto& [stem, count] : stems) {
      EXPECT_LE(copies[stem], count + copied_) << stem << " is at the service too often";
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

}  // namespace restless
