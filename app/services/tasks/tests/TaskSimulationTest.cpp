// Two users queue transfers and edit a note while everything goes wrong that can. Once it is calm,
// whatever was queued and not removed has arrived, once, for the user who queued it.

#include <QFileInfo>

#include "app/common/NotificationNames.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "base/RandomSource.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/Seeds.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace {

using app::testing::World;

constexpr int kTaskEvents = 30;

class Day : public TaskPhone {
 public:
  explicit Day(uint64_t seed) : TaskPhone(seed, seed % 3 * 10) {
    for (const uint64_t uin : {World::kOtherUser, World::kUser}) prepare(uin);
    for (int i = 0; i < 3; ++i) originals_[addPhoto(i)];
    originals_[addVideo()];
    for (auto& [path, bytes] : originals_) {
      bytes = read(path);
      assetIds_[path] = asset(path)->localID();
    }
    watch();
  }

  void live() {
    const std::pair<int, void (Day::*)()> events[] = {
        {3, &Day::addUpload},     {3, &Day::addAsset},    {3, &Day::addDownload},
        {3, &Day::editNote},      {4, &Day::touchTask},   {1, &Day::touchAll},
        {3, &Day::changeNetwork}, {2, &Day::kill},        {1, &Day::switchUser},
        {1, &Day::fillDisk},      {2, &Day::spoilAnswer}, {1, &Day::restartService}};
    std::vector<void (Day::*)()> lots;
    for (const auto& [weight, event] : events) lots.insert(lots.end(), weight, event);
    for (int i = 0; i < kTaskEvents; ++i) {
      (this->*lots[draw(lots.size())])();
      pass();
    }
  }

  void check() {
    for (const uint64_t uin : {current_, World::kUser + World::kOtherUser - current_}) {
      if (uin != current_) switchUser();
      calm();
      checkTransfers();
      checkNote();
    }
    for (const auto& [path, bytes] : originals_) EXPECT_TRUE(read(path) == bytes);
  }

 private:
  struct User {
    QByteArray folder;
    /// By name. No digest: it depends on the compression.
    std::map<QString, QByteArray> uploads;
    std::map<QString, std::pair<ZelvarFilePtr, std::string>> downloads;
    std::vector<std::pair<ZelvarFilePtr, std::string>> notDownloaded;
    QSet<QString> removed;
    ZelvarNotePtr note;
    QString noteText = "0";
    bool noteHasPicture = false;
  };

  size_t draw(size_t limit) { return world.machine.random().below(limit); }
  User& user() { return users_[current_]; }
  void pass() {
    const uint64_t until = world.machine.steps() + draw(80);
    world.machine.runUntil([&] { return world.machine.steps() >= until; }, 1s);
    if (draw(2) == 0) world.machine.runFor(base::Millis(draw(draw(3) == 0 ? 4000 : 200)));
  }

  void prepare(uint64_t uin) {
    phone.signOut();
    phone.signIn(current_ = uin);
    user().folder = QByteArray::fromStdString(world.addFolder("Up", {}, uin));
    for (int i = 0; i < 4; ++i) {
      std::string bytes = content(++made_, 1 + draw(400'000));
      if (i == 2) bytes = read(notePicture(made_));
      if (i == 3) bytes = user().notDownloaded.back().second;  // two files of one content
      const QString name = QString(i < 2 ? "down%1" : "down%1.jpg").arg(made_);
      user().notDownloaded.emplace_back(cloudFile(name, bytes), bytes);
    }
    ZelvarNoteWrapper wrapper(nullptr);
    phone.run([&] { wrapper.saveNoteWithTitle("note", user().noteText, {}); });
    world.machine.runFor(3s);
    phone.run([&] { notes().updateNoteWrapper(wrapper); });
    user().note = wrapper.note();
  }

  /// Nothing more happens to an upload that has finished.
  void watch() {
    phone.run([] {
      const auto changed = [finished =
                                QSet<QString>()](const platform::Notification& note) mutable {
        const auto task = note.object.as<ZVTaskInfo>();
        if (!std::dynamic_pointer_cast<ZVUploadTaskInfo>(task)) return;
        EXPECT_FALSE(finished.contains(task->taskId()));
        if (task->status() == Status::finished) finished << task->taskId();
      };
      base::shared<platform::Observer>()->observe(kCloudTaskStatusChangedNotification, changed);
    });
  }

  // ---- What the user does. A task counts as added once the list shows it.

  void addUpload() {
    const QString name = QString("up%1").arg(++made_);
    const std::string bytes = content(made_, draw(4) == 0 ? draw(2) : draw(1'200'000));
    const QString path = localFile(name, bytes);
    phone.run([&] { uploads().uploadFile(path, name, user().folder, draw(2) == 0); });
    unfinished<ZVUploadManager>();
    user().uploads[name] = sha(bytes);
  }

  void addAsset() {
    const auto& [path, bytes] = *std::next(originals_.begin(), draw(originals_.size()));
    const QString name = QFileInfo(path).fileName();
    if (!user().uploads.emplace(name, name.endsWith("MOV") ? QByteArray() : sha(bytes)).second)
      return;
    phone.run([&, id = assetIds_[path]] {
      uploads().uploadAssets({ZVAssetInfo::assetInfoWithPHAssetId(id)}, user().folder, draw(2) == 0,
                             ZVUploadQuality::compressed);
    });
    unfinished<ZVUploadManager>();
  }

  void addDownload() {
    if (user().notDownloaded.empty()) return;
    const auto [file, bytes] = user().notDownloaded.back();
    user().notDownloaded.pop_back();
    user().downloads[file->name()] = {file, bytes};
    const int32_t album = file->name().endsWith(".jpg") ? ZVDownloadTaskInfo::saveToAlbum : 0;
    download(copyOf(*file), static_cast<int32_t>(draw(4)) * 2 + album);
  }

  void editNote() {
    user().noteText = QString::number(++made_);
    user().noteHasPicture = draw(2) == 0;
    const QStringList pictures =
        user().noteHasPicture ? QStringList{notePicture(made_)} : QStringList();
    const auto editor = std::make_shared<ZelvarNoteWrapper>(user().note);
    phone.await<bool>([&](auto done) { editor->fetchNoteContentIfNeeded(done); });
    user().note = editor->note();
    phone.run([&] {
      editor->saveNoteWithTitle("note", user().noteText + ' ' + pictures.join(""), pictures);
    });
    unfinished<ZVNoteTaskManager>();
  }

  ZVTaskManager& anyManager() {
    return draw(2) == 0 ? static_cast<ZVTaskManager&>(uploads()) : downloads();
  }

  void touchTask() {
    phone.run([&] {
      ZVTaskManager& manager = anyManager();
      // In one step, so that the task is still unfinished.
      manager.taskQueue().sync([&] {
        const ZVTaskInfoList tasks = manager.processList();
        if (tasks.empty()) return;
        const ZVTaskInfoPtr task = tasks[draw(tasks.size())]->copy();
        const size_t what = draw(5);
        if (what < 3) manager.pauseTask(task);
        if (what == 2 || what == 3) manager.startTask(task);
        if (what == 4) {
          user().removed << task->fileName();
          manager.removeTask(task);
        }
      });
    });
  }

  void touchAll() {
    phone.run([&] { draw(2) == 0 ? anyManager().pauseAll() : anyManager().restartAll(); });
  }

  void switchUser() {
    world.home.faults().clear();
    setNetwork(Network::wifi);
    phone.signOut();
    phone.signIn(current_ = World::kUser + World::kOtherUser - current_);
  }

  // ---- What happens to the user.

  void changeNetwork() { setNetwork(static_cast<Network>(std::min<size_t>(draw(4), 2))); }

  void kill() {
    phone.restart();
    watch();
  }

  void fillDisk() {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, draw(100'000));
    pass();
  }

  void spoilAnswer() {
    using enum service::AccessFault::Kind;
    const std::array kinds{never, businessCode, damaged, close, closeAfter, twice};
    world.home.faults().add({kinds[draw(kinds.size())], 77, 1, "zelvar."});
  }

  void restartService() {
    world.home.kill();
    pass();
    world.home.start();
  }

  // ---- Afterwards.

  /// Nothing may stand still by itself; what is paused or has failed, the user starts again.
  void calm() {
    world.home.faults().clear();
    setNetwork(Network::wifi);
    for (int round = 0; round < 20; ++round) {
      settle();
      ZVTaskInfoList left = unfinished<ZVUploadManager>();
      std::ranges::copy(unfinished<ZVDownloadManager>(), std::back_inserter(left));
      if (left.empty()) return;
      phone.run([&] {
        for (const auto& task : left) {
          EXPECT_TRUE(task->status() == Status::paused || task->errorCode() != 0);
        }
        uploads().restartAll();
        downloads().restartAll();
      });
    }
    ADD_FAILURE() << "a task keeps failing";
  }

  template <class Expected>
  QStringList kept(const Expected& expected) {
    QStringList names;
    for (const auto& each : expected) {
      if (!user().removed.contains(each.first)) names << each.first;
    }
    return names;
  }
  static std::string sortedNames(const ZVTaskInfoList& tasks) {
    QStringList names;
    for (const auto& task : tasks) names << task->fileName();
    names.sort();
    return names.join(' ').toStdString();
  }

  void checkTransfers() {
    EXPECT_EQ(phone.get([] { return sortedNames(uploads().finishList()); }),
              kept(user().uploads).join(' ').toStdString());
    EXPECT_EQ(sortedNames(finished<ZVDownloadManager>()),
              kept(user().downloads).join(' ').toStdString());
    const QStringList album =
        phone.get([] { return platform::files::list(platform::photosFolder()); });
    for (const QString& name : kept(user().downloads)) {
      const auto& [file, bytes] = user().downloads[name];
      EXPECT_TRUE(localCopy(file) == bytes) << name.toStdString();
      EXPECT_EQ(album.count(name), name.endsWith(".jpg") ? 1 : 0) << name.toStdString();
    }
    for (const QString& photo : album) EXPECT_FALSE(photo.contains('(')) << "a second copy";
    // A second copy would have a numbered name.
    QStringList missing = kept(user().uploads);
    for (const ZelvarFilePtr& file : listing(user().folder)) {
      ASSERT_TRUE(user().uploads.contains(file->name())) << file->name().toStdString();
      const QByteArray& expected = user().uploads[file->name()];
      EXPECT_TRUE(expected.isNull() || expected == file->sha());
      missing.removeOne(file->name());
    }
    EXPECT_EQ(missing.join(' ').toStdString(), "");
  }

  /// A save that has failed waits for the next start.
  void checkNote() {
    world.machine.runFor(60s);
    if (!unfinished<ZVNoteTaskManager>().empty()) {
      kill();
      world.machine.runFor(30s);
    }
    const ZelvarNoteList all = cloudNotes();
    ASSERT_EQ(all.size(), 1);
    const QString text = all[0]->htmlText()->noteHtmlContent();
    EXPECT_EQ(text.section(' ', 0, 0).toStdString(), user().noteText.toStdString());
    EXPECT_EQ(text.contains("/note_pic/"), user().noteHasPicture);
  }

  std::map<uint64_t, User> users_;
  uint64_t current_ = World::kUser;
  int made_ = 100;
  // By path.
  std::map<QString, std::string> originals_;
  std::map<QString, QString> assetIds_;
};

TEST(TaskSimulation, EveryTaskArrivesOnceForItsUser) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    Day day(seed);
    day.live();
    day.check();
  });
}

}  // namespace
