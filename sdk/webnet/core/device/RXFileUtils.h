#pragma once

#include <QVariant>

/// The library's files, each one archived value, in a folder of the caches. Any thread.
namespace webnet::RXFileUtils {

QString rootPath();
/// Replaces the whole file.
bool save(const QVariant& value, const QString& fileName);
/// Invalid when the file is missing or damaged.
QVariant load(const QString& fileName);
bool deleteFileWithName(const QString& fileName);

}  // namespace webnet::RXFileUtils
