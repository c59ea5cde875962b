#include "samples/Photo.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/AlbumCaller.h"
#include "tests/failures/tests/Action.h"

namespace failures {
namespace {

using service::AlbumCaller;
using service::CloudCaller;
using ui::picture;

const ui::Target kPlus = picture("navbar_ic_add");
const ui::Target kEdit = picture("navbar_ic_check");
const ui::Target kMore = picture("navbar_ic_more_cd");
const ui::Target kRowMenu = picture("index_more");
const ui::Target kUnchecked = picture("checkbox_off");
const ui::Target kMembers = picture("ic_share");

// ---- What the service has.

template <class Items, class Name>
Names namesOf(const Items& items, Name name) {
  Names names;
  for (const auto& item : items) names.insert(QString::fromStdString(std::invoke(name, item)));
  return names;
}

zelvar::DiskDirFileInfoListMsgRsp listRoot(World& world) {
  zelvar::DiskDirFileInfoListMsgRsp reply;
  world.inCloud([&](CloudCaller& cloud) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(cloud.root());
    request.set_load_type(1);
    reply = cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
  });
  return reply;
}

Names filesInRoot(World& world) {
  const auto root = listRoot(world);
  Names names = namesOf(root.dirs(), &zelvar::DirItem::dir_name);
  names.merge(namesOf(root.files(), &zelvar::FileItem::file_name));
  return names;
}

Names starred(World& world) {
  Names names;
  const auto root = listRoot(world);
  for (const auto& file : root.files()) {
    if (file.star_flag()) names.insert(file.file_name().c_str());
  }
  return names;
}

Names binned(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    zelvar::DiskRecycleListMsgReq request;
    request.set_count(100);
    const auto reply = cloud.ask<zelvar::DiskRecycleListMsgRsp>(2702, request);
    names = namesOf(reply.files(), &zelvar::DiskRecycleListFileRspItem::file_name);
  });
  return names;
}

Names groups(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    const auto reply =
        cloud.ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
    for (const auto& group : reply.groups()) names.insert(group.group_name().c_str());
  });
  return names;
}

/// How many pictures the group has, as its page says at the end.
Names sizeOfOld(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    const auto reply =
        cloud.ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
    for (const auto& group : reply.groups()) {
      if (group.group_name() == "Old") names.insert(QString("%1张照片").arg(group.photo_count()));
    }
  });
  return names;
}

Names notes(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(100);
    const auto reply = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
    for (const auto& note : reply.notes()) {
      if (note.basic_info().deleted() == 0) names.insert(note.basic_info().title().c_str());
    }
  });
  return names;
}

void inAlbums(World& world, const std::function<void(AlbumCaller&)>& work,
              uint64_t user = World::kUser) {
  world.home.run([&] {
    AlbumCaller caller(world.home.cloud(), user);
    work(caller);
  });
}

Names sharedFolders(World& world) {
  Names names;
  inAlbums(world, [&](AlbumCaller& user) {
    const auto albums = user.albums();
    for (const auto& dir : albums.dirs()) names.insert(dir.dir().dir_name().c_str());
  });
  return names;
}

Names filesInSharedFolder(World& world) {
  Names names;
  inAlbums(world, [&](AlbumCaller& user) {
    const auto reply = user.listAlbum(user.albums().dirs(0).dir().dirkey());
    for (const auto& file : reply.files()) names.insert(file.file_name().c_str());
  });
  return names;
}

Names members(World& world) {
  Names names;
  inAlbums(world, [&](AlbumCaller& user) {
    const auto albums = user.albums();
    for (const auto& member : albums.dirs(0).users()) names.insert(member.nickname().c_str());
  });
  return names;
}

Names recent(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    const auto reply = cloud.ask<zelvar::PageGetRecentFeedListMsgRsp>(
        27001, zelvar::PageGetRecentFeedListMsgReq());
    for (const auto& feed : reply.feeds()) {
      names.merge(namesOf(feed.preview().files(), &zelvar::FileItem::file_name));
    }
  });
  return names;
}

Names starredNotes(World& world) {
  Names names;
  world.inCloud([&](CloudCaller& cloud) {
    const auto reply =
        cloud.ask<zelvar::NoteStarListGetMsgRsp>(14040, zelvar::NoteStarListGetMsgReq());
    for (const auto& note : reply.notes()) names.insert(note.basic_info().title().c_str());
  });
  return names;
}

// ---- What it has before.

void nothing(World&) {}

void aFile(World& world) {
  world.addFile("old.txt", "text");
}

void aFolder(World& world) {
  world.addFolder("Old");
}

void aFileAndAFolder(World& world) {
  aFolder(world);
  aFile(world);
}

void aStarredFile(World& world) {
  const std::string id = world.addFile("old.txt", "text");
  world.inCloud([&](CloudCaller& cloud) {
    zelvar::DiskFileStarSetMsgReq request;
    request.set_star(true);
    request.add_files()->set_file_id(id);
    request.mutable_files(0)->set_parent_dirkey(cloud.root());
    cloud.ask<zelvar::DiskFileStarSetMsgRsp>(2625, request);
  });
}

void aGroup(World& world) {
  world.inCloud([](CloudCaller& cloud) {
    zelvar::LibCreatePicGroupMsgReq group;
    group.set_group_name("Old");
    cloud.ask<zelvar::LibCreatePicGroupMsgRsp>(26122, group);
  });
}

void aNote(World& world) {
  world.inCloud([](CloudCaller& cloud) {
    zelvar::NoteAddMsgReq note;
    note.set_title("Old");
    note.set_note_type(zelvar::NOTE_TYPE_2);
    note.mutable_html_text()->set_html_content("text");
    cloud.ask<zelvar::NoteAddMsgRsp>(14001, note);
  });
}

void aThrownAwayFile(World& world) {
  const std::string id = world.addFile("old.txt", "text");
  world.inCloud([&](CloudCaller& cloud) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    request.add_files()->set_file_id(id);
    request.mutable_files(0)->set_parent_dirkey(cloud.root());
    cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  });
}

void aSharedFolder(World& world) {
  aFile(world);
  inAlbums(world, [](AlbumCaller& user) {
    user.post(user.makeAlbum("Trip"), AlbumCaller::fileNamed("shared.txt"));
  });
}

void aSharedFolderWithAFolder(World& world) {
  inAlbums(world, [](AlbumCaller& user) {
    user.post(user.makeAlbum("Old", user.makeAlbum("Trip")), AlbumCaller::fileNamed("shared.txt"));
  });
}

void aSharedFolderWithAGuest(World& world) {
  aSharedFolder(world);
  std::string folder;
  inAlbums(world, [&](AlbumCaller& user) {
    folder = user.albums().dirs(0).dir().dirkey();
    user.invite(folder);
  });
  inAlbums(
      world, [&](AlbumCaller& guest) { guest.join(folder); }, World::kOtherUser);
}

void aSharedFolderOfAFriend(World& world) {
  std::string folder;
  inAlbums(
      world, [&](AlbumCaller& host) { host.invite(folder = host.makeAlbum("Trip")); },
      World::kOtherUser);
  inAlbums(world, [&](AlbumCaller& user) { user.join(folder); });
}

void aGroupAndPictures(World& world) {
  aGroup(world);
  for (const int number : {1, 2, 3}) {
    const samples::Photo photo{.number = number, .size = {120, 90}};
    world.addFile(photo.fileName(), photo.jpeg());
  }
}

void aPictureOfAPlace(World& world) {
  world.inCloud([&](CloudCaller& cloud) {
    const std::string content = samples::Photo{.number = 1, .size = {120, 90}}.jpeg();
    world.home.content().add(content);
    zelvar::FileExtInfo paris;
    paris.set_taken_time(1'600'000'000'000);
    paris.set_longitude(2.294);
    paris.set_latitude(48.858);
    cloud.addFile(cloud.root(), "old.jpg", content, paris);
  });
}

// ---- Where it shows that.

const Place kFiles{{picture("tab_ic_file"), "全部"}, filesInRoot};
const Place kGroups{{picture("tab_ic_file"), "图片", "分组照片"}, groups};
const Place kNotes{{picture("tab_ic_file"), "笔记"}, notes};
const Place kOldGroup{{picture("tab_ic_file"), "图片", "分组照片", "Old"}, sizeOfOld};
const Place kNoGroup{{picture("tab_ic_file"), "图片", "分组照片", "未分组"}, filesInRoot};
const Place kRecent{{"最近"}, recent};
const Place kStarredNotes{{"我", "收藏夹"}, starredNotes};
const Place kClipboard{{"我", "剪贴板"}, filesInRoot};
const Place kFeedback{{"我", "设置", "帮助与反馈", "反馈"}, filesInRoot};
const Place kMemberList{{"我", "共享", "Trip", kMembers}, members};
const Place kFavourites{{"我", "收藏夹"}, starred};
const Place kBin{{"我", "回收站"}, binned};
const Place kSharedFolders{{"我", "共享"}, sharedFolders};
const Place kSharedFolder{{"我", "共享", "Trip"}, filesInSharedFolder};

}  // namespace

// clang-format off
const std::vector<Action>& allActions() {
  static const std::vector<Action> actions{
      {"NewFolder", "2614", nothing, kFiles,
       {kPlus, "文件夹", Typed{"New"}, "确定"}, "New", {}},
      {"RenameFile", "2605", aFile, kFiles,
       {kEdit, "old.txt", kMore, "重命名", Typed{"new"}, "确定"}, "new.txt", "old.txt"},
      {"RenameFolder", "2615", aFolder, kFiles,
       {kEdit, "Old", kMore, "重命名", Typed{"New"}, "确定"}, "New", "Old"},
      {"DeleteFile", "2509", aFile, kFiles,
       {kRowMenu, "删除", "删除1个文件"}, {}, "old.txt"},
      {"MoveFile", "2618", aFileAndAFolder, kFiles,
       {kRowMenu.nth(1), "移动到", "Old", "移动"}, {}, "old.txt"},
      {.name = "CopyLink", .command = "12100", .prepare = aFile, .place = kFiles,
       .steps = {kRowMenu, "复制链接"}, .says = "外链地址已复制"},
      {"NewGroup", "26122", nothing, kGroups,
       {"新建分组", Typed{"New"}, "确定"}, "New", {}},
      {"RenameGroup", "26123", aGroup, kGroups,
       {"Old", kEdit, "修改组名", Typed{"New"}, "确定"}, "New", "Old"},
      {"DeleteGroup", "2802", aGroup, kGroups,
       {"Old", kEdit, "删除分组", "确定"}, {}, "Old"},
      {"MovePictures", "2624", aGroupAndPictures, kNoGroup, {kEdit, kUnchecked, "移动", "Old"}, "1张照片", {}, &kOldGroup},
      {.name = "ChooseCover", .command = "26127", .prepare = aGroupAndPictures, .place = kNoGroup,
       .steps = {kEdit, kUnchecked, "设为封面", "确定"}, .says = "封面设置成功"},
      {"HideFromRecent", "27072", aFile, kRecent, {kRowMenu, "隐藏", "隐藏"}, {}, "old.txt"},
      {.name = "EditPlace", .command = "26500", .prepare = aPictureOfAPlace, .place = kFiles,
       .steps = {kRowMenu, "图片信息", "拍摄地点", "布洛涅-比扬古"}, .says = "修改成功"},
      {"StarNote", "14009", aNote, kNotes, {kRowMenu, "收藏"}, "Old", {}, &kStarredNotes},
      {"DeleteNote", "14002", aNote, kNotes,
       {kRowMenu, "删除", "删除1条笔记"}, {}, "Old"},
      {"Star", "2625", aFile, kFiles,
       {kRowMenu, "收藏"}, "old.txt", {}, &kFavourites},
      {"TakeStarOff", "2625", aStarredFile, kFiles,
       {kRowMenu, "收藏"}, {}, "old.txt", &kFavourites},
      {"RestoreFile", "2708", aThrownAwayFile, kBin,
       {kRowMenu, "还原", "还原1个文件到根目录"}, {}, "old.txt"},
      {"EraseFile", "2710", aThrownAwayFile, kBin,
       {kRowMenu, "删除", "永久删除1个文件"}, {}, "old.txt"},
      {"NewSharedFolder", "245200", nothing, kSharedFolders,
       {"新建共享目录", Typed{"New"}, "下一步"}, "New", {}},
      {"RenameSharedFolder", "245228", aSharedFolder, kSharedFolders,
       {"Trip", kMembers, "名称", Typed{"New"}, "保存"}, "New", "Trip"},
      {"DissolveSharedFolder", "245202", aSharedFolder, kSharedFolders,
       {"Trip", kMembers, "解散共享目录", "解散共享目录"}, {}, "Trip"},
      {"LeaveSharedFolder", "245204", aSharedFolderOfAFriend, kSharedFolders,
       {"Trip", kMembers, "退出共享目录", "退出共享目录"}, {}, "Trip"},
      {"RemoveMember", "245204", aSharedFolderWithAGuest, kMemberList,
       {"删除成员", picture("circle-x"), "移除", "确定踢出"}, {},
       "Somebody"},
      {.name = "Invite", .command = "12100", .prepare = aSharedFolder, .place = kMemberList,
       .steps = {"KX邀请好友"}, .says = "复制链接"},
      {"AddToSharedFolder", "245230", aSharedFolder, kSharedFolder,
       {"添加文件", "old.txt", "共享"}, "old.txt", {}},
      {"RenameInSharedFolder", "245228", aSharedFolder, kSharedFolder,
       {kRowMenu, "重命名 ", Typed{"new"}, "确定"}, "new.txt", "shared.txt"},
      {"DeleteInSharedFolder", "245221", aSharedFolder, kSharedFolder,
       {kRowMenu, "删除", "删除1个文件"}, {}, "shared.txt"},
      {"SaveFromSharedFolder", "245231", aSharedFolder, kSharedFolder,
       {kRowMenu, "转存到Zelvar", "确定"}, "shared.txt", {}, &kFiles},
      {"SaveFolderFromSharedFolder", "245231", aSharedFolderWithAFolder, kSharedFolder,
       {kRowMenu, "转存到Zelvar", "确定"}, "Old", {}, &kFiles},
      {.name = "SendText", .command = "13001", .prepare = nothing, .place = kClipboard,
       .steps = {"输入文字，发送到您的其它设备", Typed{"text"}, "发送"}, .says = "发送成功"},
      {.name = "SendFeedback", .command = "17003", .prepare = nothing, .place = kFeedback,
       .steps = {"请填写您的意见和建议", Typed{"text"}, "发送"}, .says = "发送成功，感谢您的反馈"},
  };
  return actions;
}
// clang-format on

}  // namespace failures
