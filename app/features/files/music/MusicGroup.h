#pragma once

#include "sdk/cloud/model/ZelvarFile.h"

/// The order of the music list's segments.
enum class MusicGrouping { time = 0, singer = 1, album = 2 };

/// The songs of one singer or one album. As an item it has that name and the time of its newest
/// song, so lists sort it like a file. Any thread.
class MusicGroup final : public ZelvarItem {
 public:
  using List = QList<std::shared_ptr<MusicGroup>>;

  /// Songs without the name share the group of a placeholder name.
  static List group(const ZelvarFileList& songs, MusicGrouping grouping);
  /// Empty when it is unknown.
  static QString singerOf(const ZelvarFile& song);

  MusicGroup(MusicGrouping grouping, const QString& name, ZelvarFileList songs);

  bool isAlbum() const { return grouping_ == MusicGrouping::album; }
  /// The newest first; never empty.
  const ZelvarFileList& songs() const { return songs_; }
  QString singer() const { return singerOf(*songs_.first()); }
  /// Of the cover or the singer; may be empty.
  QString pictureUrl() const;

 private:
  const MusicGrouping grouping_;
  ZelvarFileList songs_;
};
