// Models of files, directories and what hangs on them.

#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/protocol/item.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/place.pb.h"

namespace facade {
namespace {

ZelvarUserPtr userNamed(uint64_t uin, const std::string& name) {
  auto user = std::make_shared<ZelvarUser>();
  user->setUin(static_cast<int64_t>(uin));
  user->setName(toText(name));
  return user;
}

std::shared_ptr<const ZelvarUser> uploaderOf(const zelvar::FileExtInfo& extension) {
  static const std::shared_ptr<const ZelvarUser> nobody = userNamed(0, "");
  if (extension.uploader_uin() == 0 && extension.uploader_name().empty()) return nobody;
  return userNamed(extension.uploader_uin(), extension.uploader_name());
}

/// Neighbours in a list mostly lie in one folder, whose key and name they share.
template <class Value>
Value sharedWithLast(Value value) {
  static thread_local Value last;
  if (last != value || last.isNull() != value.isNull()) last = std::move(value);
  return last;
}

ZelvarGPSPtr positionOf(const zelvar::FileExtInfo& extension) {
  auto gps = std::make_shared<ZelvarGPS>();
  gps->setLongitude(extension.longitude());
  gps->setLatitude(extension.latitude());
  gps->setPoi_id(toText(extension.event_id()));
  return gps;
}

ZelvarMusicInfoPtr musicOf(const zelvar::MusicDetailItem& item) {
  auto music = std::make_shared<ZelvarMusicInfo>();
  music->setSinger_name(toText(item.singer_name()));
  music->setSinger_thumUrl(toText(item.singer_thumb_url()));
  music->setAlbum_name(toText(item.album_name()));
  music->setAlbum_thumUrl(toText(item.album_thumb_url()));
  return music;
}

void setExtension(const ZelvarFilePtr& file, const zelvar::FileExtInfo& extension) {
  file->setTtime(static_cast<uint64_t>(extension.taken_time()));
  file->setWidth(extension.width());
  file->setHeight(extension.height());
  file->setDuration(static_cast<uint64_t>(extension.duration()));
  file->setThumbUrl(toText(extension.thumb_url()));
  file->setFeedID(toText(extension.feed_id()));
  file->setGps(positionOf(extension));
  file->setUploader(uploaderOf(extension));
  file->setOrigSize(extension.orig_size() != 0 ? extension.orig_size() : file->size());
  // These take room once they are set.
  if (extension.like_count() != 0) file->setLikeCount(extension.like_count());
  if (extension.comment_count() != 0) file->setCommentCount(extension.comment_count());
  if (extension.has_orig_sha()) file->setOrigSHA(toData(extension.orig_sha()));
  if (extension.has_music_info()) file->setMusicInfo(musicOf(extension.music_info()));
}

}  // namespace

ZelvarFilePtr fileWithFileItem(const zelvar::FileItem& item) {
  auto file = std::make_shared<ZelvarFile>();
  file->setFid(toText(item.file_id()));
  file->setName(toText(item.file_name()));
  file->setSize(static_cast<uint64_t>(item.file_size()));
  file->setCurrentSize(static_cast<uint64_t>(item.current_size()));
  file->setSha(toData(item.sha()));
  file->setMd5(toData(item.md5()));
  file->setCtime(static_cast<uint64_t>(item.create_time()));
  file->setMtime(static_cast<uint64_t>(item.modify_time()));
  file->setPdirkey(sharedWithLast(toData(item.parent_dirkey())));
  file->setPdirName(sharedWithLast(toText(item.parent_dir_name())));
  file->setType(cloud::categoryOf(item));
  file->setIsStared(item.star_flag() != 0);
  if (item.star_time() != 0) file->setStarTime(static_cast<uint64_t>(item.star_time()));
  setExtension(file, item.ext_info());
  return file;
}

ZelvarDirPtr dirWithDirItem(const zelvar::DirItem& item) {
  auto dir = std::make_shared<ZelvarDir>();
  dir->setDirkey(toData(item.dirkey()));
  dir->setName(toText(item.dir_name()));
  dir->setCtime(static_cast<uint64_t>(item.create_time()));
  dir->setMtime(static_cast<uint64_t>(item.modify_time()));
  dir->setPdirkey(toData(item.parent_dirkey()));
  dir->setPdirName(toText(item.parent_dir_name()));
  dir->setIcon(toText(item.icon()));
  if (!item.cover_file().file_id().empty()) dir->setCoverFile(fileWithFileItem(item.cover_file()));
  dir->setType(item.ext_info().album_flag() == 2 ? 2 : 1);
  dir->setOwner(userNamed(item.ext_info().owner_uin(), item.ext_info().owner_name()));
  return dir;
}

ZelvarEXIFPtr exifWithItem(const zelvar::PictureDetailItem& item) {
  auto exif = std::make_shared<ZelvarEXIF>();
  exif->setPdirkey(toData(item.parent_dirkey()));
  exif->setFid(toText(item.file_id()));
  exif->setName(toText(item.file_name()));
  exif->setTake_time(toText(item.take_time()));
  exif->setTake_poi(toText(item.take_poi()));
  exif->setPicture_iso(toText(item.picture_iso()));
  exif->setDimension(toText(item.dimension()));
  exif->setTake_device(toText(item.take_device()));
  exif->setFnumber(toText(item.fnumber()));
  exif->setFocus_length(toText(item.focus_length()));
  exif->setExposure_time(toText(item.exposure_time()));
  return exif;
}

ZelvarPOIPtr poiWithAddr(const zelvar::AddrMsg& address) {
  auto place = std::make_shared<ZelvarPOI>();
  place->setPoi_id(toText(address.poi_id()));
  place->setCity_name(toText(address.city_name()));
  place->setNation_name(toText(address.nation_name()));
  place->setName(toText(address.name()));
  place->setAddr(toText(address.addr()));
  return place;
}

ZelvarGroupPtr groupWithPicGroup(const zelvar::LibPicGroupItem& item) {
  auto group = std::make_shared<ZelvarGroup>();
  group->setGroupId(item.group_id());
  group->setGroupName(toText(item.group_name()));
  group->setCTime(item.create_time());
  group->setMTime(item.modify_time());
  group->setPhotoCount(item.photo_count());
  group->setCoverFile(fileWithFileItem(item.cover_file()));
  return group;
}

}  // namespace facade
