#pragma once

#include "sdk/cloud/protocol/item.pb.h"
#include "service/account/Account.h"

namespace service {

/// How folders and files stand in responses.

void fill(const Entry& folder, zelvar::DirItem& item);
void fill(const View& account, const Entry& file, zelvar::FileItem& item);

void fill(const View& account, const Entry& picture, zelvar::PictureDetailItem& item);

/// What the addresses of the file depend on.
Grant grantFor(const View& account, const Entry& file);

/// What stands at the end of the version of a list with addresses. These open nothing after a new
/// password, so phones have to load the list anew.
std::string loginsOf(const View& account);
/// Refuses a version that is from before a new password. Behind the list, which may refuse it as
/// lost: that phones have to hear first.
void checkLogins(const View& account, std::string_view version);

/// Phones send no photo that a list names. So one whose content is lost stands in none.
bool isListed(const View& account, const Entry& file);

template <class File>
zelvar::FileExtInfo mediaOf(const File& file) {
  zelvar::FileExtInfo media;
  media.ParseFromString(file.media);
  return media;
}
/// Every picture is in one group: this one, until it is moved.
constexpr int32_t kDefaultGroup = 1;
int32_t groupOf(const zelvar::FileExtInfo& media);
/// The details of a copied file: what they say of its place in a disk or an album does not travel.
zelvar::FileExtInfo withoutPlace(zelvar::FileExtInfo media);

/// Fills in the mark of an entry that has left a folder.
void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::DirItem& item);
void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::FileItem& item);

/// What follows the entries of a folder's page.
template <class Reply>
void fillEndOfPage(const View& account, const Page& page, const Entry& folder, Reply& reply) {
  for (const Page::Gone& gone : page.gone) {
    if (gone.isFolder) {
      fillGone(gone, folder, *reply.add_dirs());
    } else {
      fillGone(gone, folder, *reply.add_files());
    }
  }
  reply.set_finish_flag(page.finished);
  reply.set_server_version(page.version + loginsOf(account));
}

}  // namespace service
