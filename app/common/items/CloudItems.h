#pragma once

#include <QStringList>

#include "sdk/cloud/model/ZelvarDir.h"

/// What the app makes of the cloud's files and directories: their kind, their names in the phone's
/// caches, their paths as shown. A size is the edge of a square thumbnail in pixels. Any thread.

/// The size that stands for the content itself.
inline constexpr int64_t kFullSize = 2048;

// By the file's category; by its name or class only when it has none.
bool isImageFile(const ZelvarFile& file);
bool isVideoFile(const ZelvarFile& file);
bool isNote(const ZelvarFile& file);
/// The service has a thumbnail of it.
bool isThumbType(const ZelvarFile& file);

/// What the content is cached under: its digest, else its id. Null for a file without an id.
QString downloadKey(const ZelvarFile& file);
QString thumbURLWithSize(const ZelvarFile& file, int64_t size);
/// Such as "<digest>_256.jpg". A file without an id has a key only when its URL is local.
QString cacheKeyForUrlString(const ZelvarFile& file, const QString& url, int64_t size);
QString cacheKeyWithSize(const ZelvarFile& file, int64_t size);
/// Where the thumbnail lies once it is loaded; null without a key, or without a cover.
QString cachePathWithSize(const ZelvarFile& file, int64_t size);
QString cacheFilePathWithSize(const ZelvarDir& dir, int64_t size);

// "Zelvar/A/B": of the folder that holds a file, and of a directory itself. Null when the cache
// knows no way there from the root, as after a deletion. They wait for the cache.
QString fullPath(const ZelvarFile& file);
QString fullPath(const ZelvarDir& dir);
QString shareAlbumFullPath(const ZelvarFile& file);

/// The avatars of a shared folder's first four members, as far as they have one.
QStringList userListLogos(const ZelvarDir& dir);

/// The record of the signed-in user, which the user manager writes. Null before the first login.
ZelvarUserPtr currentLoginUser();
void setCurrentLoginUser(ZelvarUserPtr user);
/// Null until the user's record has come.
ZelvarDirPtr rootZelvarDir();
