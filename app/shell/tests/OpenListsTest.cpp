// An open list shows within a minute what the user's other phone changes in the cloud.

#include "app/shell/testing/RealAppTest.h"
#include "platform/events/Application.h"
#include "platform/photos/PhotoLibrary.h"
#include "samples/Photo.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/AlbumCaller.h"

namespace {

using service::AlbumCaller;
using ui::picture;

constexpr int kAMinute = 62;

/// The other phone, by its requests.
struct OtherPhone : AlbumCaller {
  using AlbumCaller::AlbumCaller;

  void addNote(const std::string& title) {
    zelvar::NoteAddMsgReq request;
    request.set_note_type(zelvar::NoteType(2));
    request.set_title(title);
    ask<zelvar::NoteAddMsgRsp>(14001, request);
  }
  void addSong(const std::string& name) {
    zelvar::FileExtInfo media;
    media.mutable_music_info()->set_singer_name("Ann");
    addFile(root(), name, name, media);
  }
  void star(const std::string& fileId) {
    zelvar::DiskFileStarSetMsgReq request;
    zelvar::DiskModFileInfo& file = *request.add_files();
    file.set_parent_dirkey(root());
    file.set_file_id(fileId);
    request.set_star(true);
    ask<zelvar::DiskFileStarSetMsgRsp>(2625, request);
  }
  void remove(const std::string& fileId) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    zelvar::DiskSimpleFileItem& file = *request.add_files();
    file.set_parent_dirkey(root());
    file.set_file_id(fileId);
    ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  }
};

/// Which asks for no photos.
app::testing::Phone& addPhone(app::testing::World& world) {
  return world.addPhone(app::testing::realApp({}, [] {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
  }));
}

TEST(OpenLists, ShowWhatTheOtherPhoneHasChanged) {
  const ui::Target files = picture("tab_ic_file");
  const samples::Photo photo{.number = 1, .size = {40, 30}};
  std::string plan;   // a document from before, and its folder
  std::string album;  // a shared folder from before
  const struct {
    std::vector<ui::Target> way;
    std::function<void(OtherPhone& other)> change;
    ui::Target shown;
    bool isGone = false;
  } lists[] = {
      {{}, [](auto& other) { other.addFile(other.root(), "new.txt", "text"); }, "new.txt"},
      {{}, [&](auto& other) { other.remove(plan); }, "plan.pdf", true},
      {{files, "全部"}, [](auto& other) { other.makeFolder(other.root(), "Trip"); }, "Trip"},
      {{files, "全部"}, [&](auto& other) { other.remove(plan); }, "plan.pdf", true},
      {{files, "文档"},
       [](auto& other) { other.addFile(other.root(), "new.doc", "x"); },
       "new.doc"},
      {{files, "文档"}, [&](auto& other) { other.remove(plan); }, "plan.pdf", true},
      {{files, "笔记"}, [](auto& other) { other.addNote("Ideas"); }, "Ideas"},
      {{"照片"},
       [&](auto& other) { other.addFile(other.root(), photo.fileName(), photo.jpeg()); },
       "共1项"},
      {{files, "音乐", "歌手", "Ann"}, [](auto& other) { other.addSong("new.mp3"); }, "new.mp3"},
      {{"我", "回收站"}, [&](auto& other) { other.remove(plan); }, "plan.pdf"},
      {{"我", "收藏夹"}, [&](auto& other) { other.star(plan); }, "plan.pdf"},
      {{"我", "共享"}, [](auto& other) { other.makeAlbum("Friends"); }, "Friends"},
      {{"我", "共享", "Family"},
       [&](auto& other) { other.post(album, AlbumCaller::fileNamed("song.mp3")); },
       "song.mp3"},
  };
  for (const auto& list : lists) {
    app::testing::World world;
    const auto there = [&](const std::function<void(OtherPhone&)>& act) {
      world.home.run([&] {
        OtherPhone other(world.home.cloud(), world.kUser);
        act(other);
      });
    };
    there([&](OtherPhone& other) {
      plan = other.addFile(other.root(), "plan.pdf", "text");
      other.addSong("old.mp3");
      album = other.makeAlbum("Family");
    });
    const auto& phone = addPhone(world);
    const ui::Driver& driver = phone.driver();
    driver.wait(4);
    for (const ui::Target& step : list.way) {
      driver.tap(step);
      driver.wait(3);
    }
    EXPECT_EQ(driver.sees(list.shown), list.isGone);
    there(list.change);
    int seconds = 0;
    for (; driver.sees(list.shown) == list.isGone && seconds < kAMinute; ++seconds) driver.wait(1);
    EXPECT_LT(seconds, kAMinute) << driver.texts().join(' ').toStdString();
  }
}

TEST(OpenLists, ShowWhatHasChangedMeanwhileAsSoonAsTheAppIsInFrontAgain) {
  app::testing::World world;
  app::testing::Phone& phone = addPhone(world);
  const ui::Driver& driver = phone.driver();
  driver.wait(4);
  driver.tap(picture("tab_ic_file"));
  driver.wait(3);
  driver.tap("全部");
  phone.run([] { platform::Application::shared()->enterBackground(); });
  driver.wait(600);
  world.home.run([&] {
    OtherPhone other(world.home.cloud(), world.kUser);
    other.makeFolder(other.root(), "Trip");
  });
  phone.run([] { platform::Application::shared()->enterForeground(); });
  driver.wait(4);
  EXPECT_TRUE(driver.sees("Trip"));
}

}  // namespace
