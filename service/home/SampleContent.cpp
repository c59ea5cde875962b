#include "service/home/SampleContent.h"

#include <chrono>
#include <map>

#include "base/Files.h"
#include "base/Log.h"
#include "samples/Documents.h"
#include "samples/Photo.h"
#include "samples/Video.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/CloudCaller.h"
#include "service/home/SampleSharing.h"
#include "service/login/LoginServer.h"

namespace service {
namespace {

constexpr uint64_t kUser = 700100;
constexpr uint64_t kFriend = 700200;
constexpr const char* kDone = "samples.done";

int64_t momentIn(int year, int month, int day, int hour) {
  using namespace std::chrono;
  const sys_days date = std::chrono::year(year) / month / day;
  return duration_cast<milliseconds>(date.time_since_epoch()).count() + hour * 3'600'000LL;
}

/// Puts content into the store and a file with it into a folder.
class Filler {
 public:
  explicit Filler(HomeCloud& home) : home_(home), caller_(home.cloud(), kUser) {}

  std::string root() { return caller_.root(); }

  /// The folder of the name, made when it is missing.
  std::string folder(const std::string& parent, const std::string& name) {
    const std::string made = caller_.makeFolder(parent, name);
    if (caller_.code() == 0) return made;
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(parent);
    request.set_load_type(1);
    const auto listing = caller_.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    for (const auto& each : listing.dirs()) {
      if (each.dir_name() == name) return each.dirkey();
    }
    return parent;
  }

  void file(const std::string& parent, const std::string& name, const std::string& content,
            const zelvar::FileExtInfo& media = {}) {
    if (content.empty()) return;
    home_.content().add(content);
    caller_.addFile(parent, name, content, media);
  }

 private:
  HomeCloud& home_;
  CloudCaller caller_;
};

void addDocuments(Filler& filler, const std::string& root) {
  const std::string documents = filler.folder(root, "文档");
  filler.file(documents, "欢迎使用.txt", "欢迎使用Zelvar。这里的文件都可以放心修改和删除。\n");
  filler.file(documents, "旅行计划.txt", "周五 出发\n周六 西湖\n周日 回家\n");
  filler.file(documents, "Welcome.pdf", samples::pdf("Welcome to Zelvar"));
  filler.file(documents, "旅行清单.docx",
              samples::docx({"旅行清单", "身份证和车票", "雨伞", "相机和充电器"}));
  filler.file(documents, "旅行预算.csv", "项目,金额\n车票,420\n住宿,680\n门票,150\n");
  const std::string work = filler.folder(documents, "工作");
  for (int month = 1; month <= 12; ++month) {
    filler.file(work, std::to_string(month) + "月总结.txt",
                std::to_string(month) + "月的工作总结\n");
  }
}

void addPictures(Filler& filler, const std::string& root) {
  const std::string pictures = filler.folder(root, "照片");
  std::map<std::string, std::string> albums;
  for (const samples::Photo& photo : samples::trips(30, 1001)) {
    std::string& album = albums[photo.album];
    if (album.empty()) album = filler.folder(pictures, photo.album);
    filler.file(album, photo.fileName(), photo.jpeg());
  }
}

void addSongsAndVideos(Filler& filler, const std::string& root) {
  const std::string music = filler.folder(root, "音乐");
  for (const char* const name : {"清晨", "雨后", "海风", "归途"}) {
    filler.file(music, std::string(name) + ".wav",
                samples::song(static_cast<uint8_t>(name[1]), 15, {"Zelvar", "四季"}));
  }
  zelvar::FileExtInfo media;
  media.set_taken_time(momentIn(2026, 8, 3, 6));
  filler.file(filler.folder(root, "视频"), "海上日出.mp4", samples::video(12), media);
}

void addNotes(HomeCloud& home) {
  struct Note {
    const char* title;
    const char* text;
  };
  static constexpr Note notes[] = {
      {"购物清单", "牛奶、面包、咖啡豆"},
      {"周末去哪儿", "天气好就去爬山，下雨就看电影。"},
      {"读书笔记", "慢慢读，比较快。"},
  };
  CloudCaller caller(home.cloud(), kUser);
  const auto known =
      caller.ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq());
  if (known.notes_size() > 0) return;
  for (const Note& note : notes) {
    zelvar::NoteAddMsgReq request;
    request.set_title(note.title);
    request.set_summary(note.text);
    request.mutable_html_text()->set_html_content("<p>" + std::string(note.text) + "</p>");
    caller.ask<zelvar::NoteAddMsgRsp>(14001, request);
  }
  zelvar::NoteAddMsgReq clipping;
  clipping.set_note_type(zelvar::NOTE_TYPE_ARTICLE);
  clipping.set_title("手冲咖啡入门");
  clipping.set_summary("好喝的手冲只要三样东西");
  clipping.mutable_article()->set_raw_url(home.deployment().text("sample.article"));
  caller.ask<zelvar::NoteAddMsgRsp>(14001, clipping);
}

void addAccounts(HomeCloud& home) {
  if (home.login().account(kUser)) return;
  const QByteArray password = AuthexRandPasswd(10);
  // The file first: an account whose password nobody can read is of no use.
  if (password.isEmpty() || !base::replaceFile(samplePasswordPath(home), viewOf(password))) {
    throw std::runtime_error("cannot write " + samplePasswordPath(home).string());
  }
  home.login().addAccount({.uin = kFriend, .phone = "13800000001", .nickname = "阿岚"}, password);
  home.login().addAccount({.uin = kUser, .phone = "13800000000", .nickname = "小泽"}, password);
}

}  // namespace

std::filesystem::path samplePasswordPath(const HomeCloud& home) {
  return home.folder() / "sample-password";
}

void addSampleContent(HomeCloud& home, Samples wanted) {
  addAccounts(home);
  home.cloud().addUser(kFriend, "阿岚");
  home.remember("home.friend", std::to_string(kFriend));
  home.remember("home.user", std::to_string(kUser));
  if (wanted == Samples::none || home.deployment().has(kDone)) return;
  Filler filler(home);
  const std::string root = filler.root();
  addDocuments(filler, root);
  addPictures(filler, root);
  addSongsAndVideos(filler, root);
  addNotes(home);
  addSampleSharing(home.cloud(), kUser, kFriend);
  home.remember(kDone, "1");
}

}  // namespace service
