#include "app/features/files/music/MusicGroup.h"

#include <QMap>
#include <algorithm>

#include "sdk/cloud/model/ZelvarMusicInfo.h"

namespace {

const QString kUnknownSinger = "未知歌手";
const QString kUnknownAlbum = "未知专辑";

QString groupNameOf(const ZelvarFile& song, MusicGrouping grouping) {
  const bool byAlbum = grouping == MusicGrouping::album;
  const ZelvarMusicInfoPtr tags = song.musicInfo();
  const QString name = !tags ? QString() : byAlbum ? tags->album_name() : tags->singer_name();
  if (!name.isEmpty()) return name;
  return byAlbum ? kUnknownAlbum : kUnknownSinger;
}

}  // namespace

MusicGroup::List MusicGroup::group(const ZelvarFileList& songs, MusicGrouping grouping) {
  QMap<QString, ZelvarFileList> byName;
  for (const ZelvarFilePtr& song : songs) byName[groupNameOf(*song, grouping)] << song;
  List groups;
  for (auto entry = byName.begin(); entry != byName.end(); ++entry) {
    groups << std::make_shared<MusicGroup>(grouping, entry.key(), std::move(entry.value()));
  }
  return groups;
}

QString MusicGroup::singerOf(const ZelvarFile& song) {
  const QString name = groupNameOf(song, MusicGrouping::singer);
  return name == kUnknownSinger ? QString() : name;
}

MusicGroup::MusicGroup(MusicGrouping grouping, const QString& name, ZelvarFileList songs)
    : grouping_(grouping), songs_(std::move(songs)) {
  std::ranges::stable_sort(songs_, std::greater(), &ZelvarFile::mtime);
  setName(name);
  setMtime(songs_.first()->mtime());
}

QString MusicGroup::pictureUrl() const {
  const ZelvarMusicInfoPtr tags = songs_.first()->musicInfo();
  if (!tags) return {};
  return isAlbum() ? tags->album_thumUrl() : tags->singer_thumUrl();
}
