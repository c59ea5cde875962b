#include "service/account/Items.h"

#include <algorithm>
#include <chrono>

#include "base/Digest.h"
#include "base/Format.h"
#include "base/Text.h"
#include "service/account/Places.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr uint32_t kRemoved = 1;

/// In China's time, by which clients read it wherever they are.
std::string dayAndTime(int64_t ms) {
  const auto time =
      std::chrono::sys_time<std::chrono::milliseconds>(std::chrono::milliseconds(ms)) +
      std::chrono::hours(8);
  const auto day = std::chrono::floor<std::chrono::days>(time);
  const std::chrono::year_month_day date(day);
  const std::chrono::hh_mm_ss clock(std::chrono::floor<std::chrono::seconds>(time - day));
  return base::format("%04d-%02u-%02u %02d:%02d:%02d", static_cast<int>(date.year()),
                      static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                      static_cast<int>(clock.hours().count()),
                      static_cast<int>(clock.minutes().count()),
                      static_cast<int>(clock.seconds().count()));
}

}  // namespace

void fill(const Entry& folder, zelvar::DirItem& item) {
  item.set_dirkey(folder.key);
  item.set_dir_name(folder.name);
  item.set_create_time(folder.created);
  item.set_modify_time(folder.modified);
  item.set_parent_dirkey(folder.parentKey);
  item.set_parent_dir_name(folder.parentName);
}

Grant grantFor(const View& account, const Entry& file) {
  return {.album = Albums::isAlbum(file.user) ? file.user : 0,
          .member = account.user,
          .loginSeal = loginSealOf(account, account.user)};
}

std::string loginsOf(const View& account) {
  constexpr size_t kEnough = 4;
  return ":" + base::toHex(base::sha1(loginSealOf(account, account.user)).substr(0, kEnough));
}

void checkLogins(const View& account, std::string_view version) {
  if (!version.empty() && !version.ends_with(loginsOf(account))) {
    throw Refusal{Code::addressesEnded};
  }
}

void fill(const View& account, const Entry& file, zelvar::FileItem& item) {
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
  if (file.kind == FileKind::picture)
    item.mutable_ext_info()->set_pic_group_id(groupOf(item.ext_info()));
  if (file.kind == FileKind::picture || file.kind == FileKind::film) {
    item.mutable_ext_info()->set_thumb_url(
        account.links.thumbnail(file.sha, file.kind == FileKind::film, grantFor(account, file)));
  }
  if (item.ext_info().music_info().has_album_thumb_url()) {
    item.mutable_ext_info()->mutable_music_info()->set_album_thumb_url(
        account.links.thumbnail(file.sha, false, grantFor(account, file)));
  }
}

void fill(const View& account, const Entry& picture, zelvar::PictureDetailItem& item) {
  item.ParseFromString(account.contents.facts(picture.sha).shot);
  const zelvar::FileExtInfo media = mediaOf(picture);
  item.set_parent_dirkey(picture.parentKey);
  item.set_file_id(picture.key);
  item.set_file_name(picture.name);
  if (media.taken_time() > 0) item.set_take_time(dayAndTime(media.taken_time()));
  if (const Place* place = placeOf(media)) item.set_take_poi(std::string(place->name));
  if (media.width() > 0) item.set_dimension(base::format("%u*%u", media.width(), media.height()));
}

bool isListed(const View& account, const Entry& file) {
  const bool isMedia = file.kind == FileKind::picture || file.kind == FileKind::film;
  return !isMedia || !account.contents.isLost(file.sha);
}

int32_t groupOf(const zelvar::FileExtInfo& media) {
  return std::max(media.pic_group_id(), kDefaultGroup);
}

zelvar::FileExtInfo withoutPlace(zelvar::FileExtInfo media) {
  media.clear_pic_group_id();
  media.clear_feed_id();
  media.clear_uploader_uin();
  media.clear_uploader_name();
  media.clear_comment_count();
  media.clear_like_count();
  return media;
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
