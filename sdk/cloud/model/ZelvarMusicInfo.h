#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The tags of an audio file. Any thread.
class ZelvarMusicInfo : public ZelvarModel {
  ZELVAR_MODEL(ZelvarMusicInfo, ZelvarModel);
  ZELVAR_FIELD(QString, singer_name, setSinger_name);
  ZELVAR_FIELD(QString, singer_thumUrl, setSinger_thumUrl);
  ZELVAR_FIELD(QString, album_name, setAlbum_name);
  ZELVAR_FIELD(QString, album_thumUrl, setAlbum_thumUrl);
  ZELVAR_FIELD(uint64_t, music_count, setMusic_count);  // set by screens that group tracks
};
