#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QStringList>
#include <optional>

#include "base/Files.h"

namespace platform::files {

/// Everything that the app does to files goes through here, so that nothing can ever harm the
/// user's photo originals: whatever would change, move or remove one of them is refused. Failures
/// come back as false or none. Any thread; a blocked disk blocks the caller.

bool exists(const QString& path);
bool isFile(const QString& path);
bool isFolder(const QString& path);
/// 0 when it cannot be told.
int64_t size(const QString& path);
/// Bytes below the folder, links not followed, folders counting what they take themselves.
int64_t folderSize(const QString& folder);
/// None when the disk does not answer.
std::optional<uint64_t> freeBytes(const QString& path);
/// Invalid when the disk does not remember it.
QDateTime created(const QString& path);
/// Names in order, hidden ones included.
QStringList list(const QString& folder);

/// With all parents. True when the folder exists afterwards.
bool createFolder(const QString& path);
/// A folder goes with all it holds. Links are removed, never followed.
bool remove(const QString& path);
/// Takes the place of whatever lies at the target; also from one disk to another.
bool move(const QString& from, const QString& to);
/// One file. Takes the place of a file at the target in one step.
bool copy(const QString& from, const QString& to);
/// A second name for the same content where the disk can do that, else a copy.
bool link(const QString& from, const QString& to);

/// None when missing, unreadable or larger than the cap.
std::optional<QByteArray> read(const QString& path, size_t cap = 1 << 30);
/// The old or the new content, never a mixture.
bool replace(const QString& path, const QByteArray& bytes,
             base::Durable durable = base::Durable::process);
/// To read at places, append, cut and flush.
std::optional<base::File> open(const QString& path, base::FileMode mode);

/// Makes a name from outside fit to be one file name: no slash, not "." or "..", at most 255 bytes
/// with the extension kept. What had to be shortened stays unlike other long names.
QString safeName(const QString& name);

/// The media type that the name's extension stands for; null when nobody knows it.
QString mediaType(const QString& name);

}  // namespace platform::files
