#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "sdk/cloud/protocol/albumfile.pb.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"

/// Fills a cloud with what a household has after ten years: 380,000 files in 5,000 folders and
/// 20,000 notes of one user, and a folder that 50 share.
class Household {
 public:
  static constexpr uint64_t kUser = 1;
  static constexpr int kMembers = 50;

  explicit Household(service::Cloud& cloud) : cloud_(cloud), user_(cloud, kUser) {}

  /// Takes half a minute.
  void fill() {
    const std::string root = user_.root();
    addFiles(user_.makeFolder(root, "camera"), 50'000, "IMG_", ".jpg");
    addFiles(user_.makeFolder(root, "scans"), 27'000, "scan ", ".pdf");
    const std::string year = user_.makeFolder(root, "year");
    for (int trip = 0; trip < 99; ++trip) {
      const std::string name = "trip " + std::to_string(trip);
      addFiles(user_.makeFolder(year, name), 58, "DSC", trip % 9 == 0 ? ".mp4" : ".jpg");
    }
    copy(user_, year, 49);
    addFiles(user_.makeFolder(root, "favourites"), 15'900, "best ", ".jpg");
    star();
    addNotes(20'000);
    share();
  }

  /// Each into a folder of its own.
  static void copy(service::CloudCaller& user, const std::string& folder, int copies) {
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(folder);
    const std::string link = user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(link.substr(link.rfind('/') + 1));
    const std::string root = user.root();
    for (int copy = 1; copy <= copies; ++copy) {
      save.set_dst_dirkey(user.makeFolder(root, "copy " + std::to_string(copy)));
      user.ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
    }
  }

  /// Gives its key.
  static std::string folderNamed(service::CloudCaller& user, const std::string& parent,
                                 const std::string& name) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(parent);
    request.set_load_type(1);
    request.set_page_size(1000);
    const auto list = user.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    const auto found = std::ranges::find(list.dirs(), name, &zelvar::DirItem::dir_name);
    return found == list.dirs().end() ? "" : found->dirkey();
  }

 private:
  void addFiles(const std::string& folder, int count, const std::string& name,
                const std::string& extension) {
    for (int file = 0; file < count; ++file) {
      const int number = ++files_;
      zelvar::FileExtInfo media;
      media.set_taken_time(1'400'000'000'000 + number * 800'000LL);
      media.set_width(4032);
      media.set_height(3024);
      media.set_longitude(number % 360 - 180);
      media.set_latitude(number % 120 - 60);
      const std::string id = user_.addFile(folder, name + std::to_string(number) + extension,
                                           std::to_string(number), media);
      if (name == "best ") favourites_.add_files()->set_file_id(id);
    }
  }

  void star() {
    favourites_.set_star(true);
    user_.ask<zelvar::DiskFileStarSetMsgRsp>(2625, favourites_);
  }

  void addNotes(int count) {
    for (int note = 0; note < count; ++note) {
      zelvar::NoteAddMsgReq request;
      request.set_title("note " + std::to_string(note));
      request.mutable_html_text()->set_html_content(request.title() + std::string(1500, 'x'));
      const auto added = user_.ask<zelvar::NoteAddMsgRsp>(14001, request);
      if (note % 40 != 0) continue;
      zelvar::NoteStarMsgReq starred;
      starred.set_note_id(added.note_id());
      starred.set_star(1);
      user_.ask<zelvar::NoteStarMsgRsp>(14009, starred);
    }
  }

  void share() {
    zelvar::ShareDirDirCreateMsgReq create;
    create.set_dir_name("family");
    const std::string album =
        user_.ask<zelvar::ShareDirDirCreateMsgRsp>(245200, create).dir().dir().dirkey();
    zelvar::ZelvarShareAddV2MsgReq invite;
    invite.set_share_type(1);
    invite.add_dirs()->set_dirkey(album);
    user_.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, invite);
    for (int member = 1; member <= kMembers; ++member) {
      service::CloudCaller caller(cloud_, kUser + static_cast<uint64_t>(member) - 1);
      zelvar::ShareDirDirJoinMsgReq join;
      join.set_dirkey(album);
      caller.ask<zelvar::ShareDirDirJoinMsgRsp>(245203, join);
      for (int file = 0; file < 600; ++file) {
        const std::string content = std::to_string(member) + "-" + std::to_string(file);
        zelvar::ShareDirFileUploadMsgReq upload;
        upload.set_parent_dirkey(album);
        upload.set_file_name(content + ".jpg");
        upload.set_sha(base::sha1(content));
        upload.set_file_size(content.size());
        upload.mutable_batch()->set_batch_id(std::to_string(file / 50));
        cloud_.finishUpload(
            caller.ask<zelvar::ShareDirFileUploadMsgRsp>(245220, upload).check_key());
      }
    }
  }

  service::Cloud& cloud_;
  service::CloudCaller user_;
  int files_ = 0;
  zelvar::DiskFileStarSetMsgReq favourites_;
};
