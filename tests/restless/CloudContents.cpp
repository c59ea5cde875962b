#include "tests/restless/CloudContents.h"

#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/CloudCaller.h"

namespace restless {
namespace {

zelvar::DiskRecycleListMsgRsp binOf(service::CloudCaller& cloud) {
  zelvar::DiskRecycleListMsgReq request;
  request.set_count(1000);
  return cloud.ask<zelvar::DiskRecycleListMsgRsp>(2702, request);
}

}  // namespace

std::string CloudContents::root() const {
  std::string key;
  world_.inCloud([&](service::CloudCaller& cloud) { key = cloud.root(); }, user_);
  return key;
}

template <class Visit>
void CloudContents::visitFolders(const Visit& visit) const {
  const auto list = [&](service::CloudCaller& cloud) {
    std::vector<std::string> folders{cloud.root()};
    while (!folders.empty()) {
      zelvar::DiskDirFileInfoListMsgReq request;
      request.set_dirkey(folders.back());
      request.set_load_type(1);
      folders.pop_back();
      const auto reply = cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      for (const auto& dir : reply.dirs()) folders.push_back(dir.dirkey());
      visit(request.dirkey(), reply);
    }
  };
  world_.inCloud(list, user_);
}

std::map<std::string, CloudContents::File> CloudContents::files() const {
  std::map<std::string, File> found;
  visitFolders([&](const auto&, const auto& list) {
    for (const auto& file : list.files()) found[file.file_id()] = {file.file_name(), file.sha()};
  });
  return found;
}

CloudContents::Folders CloudContents::folders() const {
  Folders found;
  visitFolders([&](const std::string& key, const auto& list) {
    auto& names = found[key];
    for (const auto& dir : list.dirs()) names.insert(dir.dir_name() + '/');
    for (const auto& file : list.files()) names.insert(file.file_name());
  });
  return found;
}

std::map<std::string, CloudContents::Note> CloudContents::notes() const {
  std::map<std::string, Note> found;
  const auto list = [&](service::CloudCaller& cloud) {
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(1000);
    const auto reply = cloud.ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
    for (const auto& each : reply.notes()) {
      zelvar::NoteDetailMsgReq detail;
      detail.set_note_id(each.basic_info().note_id());
      const auto note = cloud.ask<zelvar::NoteDetailMsgRsp>(14005, detail).note();
      found[detail.note_id()] = {note.basic_info().title(), note.html_text().html_content()};
    }
  };
  world_.inCloud(list, user_);
  return found;
}

std::string CloudContents::deleteOne(size_t lot) const {
  std::string name;
  const auto remove = [&](service::CloudCaller& cloud) {
    const std::string root = cloud.root();
    zelvar::DiskDirFileInfoListMsgReq list;
    list.set_dirkey(root);
    list.set_load_type(1);
    const auto found = cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, list);
    const auto dirs = static_cast<size_t>(found.dirs_size());
    const size_t count = dirs + static_cast<size_t>(found.files_size());
    if (count == 0) return;
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    if (lot % count < dirs) {
      const auto& dir = found.dirs(static_cast<int>(lot % count));
      name = dir.dir_name();
      request.add_dirs()->set_dirkey(dir.dirkey());
      request.mutable_dirs(0)->set_parent_dirkey(root);
    } else {
      const auto& file = found.files(static_cast<int>(lot % count - dirs));
      // Perhaps the phone is about to hear that its upload is there.
      if (file.file_name().starts_with("IMG_")) return;
      name = file.file_name();
      request.add_files()->set_file_id(file.file_id());
      request.mutable_files(0)->set_parent_dirkey(root);
    }
    cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  };
  world_.inCloud(remove, user_);
  return name;
}

bool CloudContents::mayHaveInBin(const std::string& fileId) const {
  bool found = false;
  const auto look = [&](service::CloudCaller& cloud) {
    const auto bin = binOf(cloud);
    found = bin.dirs_size() > 0;
    for (const auto& file : bin.files()) found |= file.file_id() == fileId;
  };
  world_.inCloud(look, user_);
  return found;
}

void CloudContents::emptyBinIntoFolders() const {
  const auto restore = [](service::CloudCaller& cloud) {
    const auto bin = binOf(cloud);
    zelvar::DiskRecycleDirFileBatchRestoreMsgReq all;
    for (const auto& dir : bin.dirs()) all.add_dirs()->set_dirkey(dir.dirkey());
    for (const auto& file : bin.files()) all.add_files()->set_file_id(file.file_id());
    cloud.ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, all);
  };
  world_.inCloud(restore, user_);
}

}  // namespace restless
