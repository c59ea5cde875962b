#include "service/account/Items.h"

namespace service {
namespace {

constexpr uint32_t kRemoved = 1;

}  // namespace

void fill(const Entry& folder, zelvar::DirItem& item) {
  item.set_dirkey(folder.key);
  item.set_dir_name(folder.name);
  item.set_create_time(folder.created);
  item.set_modify_time(folder.modified);
  item.set_parent_dirkey(folder.parentKey);
  item.set_parent_dir_name(folder.parentName);
}

void fill(const Account& account, const Entry& file, zelvar::FileItem& item) {
  item.set_file_id(file.key);
  item.set_file_name(file.name);
  item.set_file_size(file.size);
  item.set_current_size(file.size);
  item.set_sha(file.sha);
  item.set_md5(file.md5);
  item.set_create_time(file.created);
  item.set_modify_time(file.modified);
  item.set_parent_dirkey(file.parentKey);
  item.set_parent_dir_name(file.parentName);
  item.set_star_flag(file.starred > 0 ? 1 : 0);
  item.set_star_time(file.starred);
  item.set_file_type(static_cast<int>(file.kind));
  item.mutable_ext_info()->ParseFromString(file.media);
  if (file.kind == FileKind::picture || file.kind == FileKind::film) {
    item.mutable_ext_info()->set_thumb_url(
        account.links.thumbnail(file.sha, file.kind == FileKind::film));
  }
}

void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::DirItem& item) {
  item.set_dirkey(gone.key);
  item.set_parent_dirkey(folder.key);
  item.set_change_status(kRemoved);
}

void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::FileItem& item) {
  item.set_file_id(gone.key);
  item.set_parent_dirkey(folder.key);
  item.set_change_status(kRemoved);
}

}  // namespace service
