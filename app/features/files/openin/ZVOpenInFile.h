#pragma once

#include "platform/foundation/text/Url.h"
#include "platform/ui/view/Image.h"

/// What the save page offers to save: a file that another app has handed over, or the content of a
/// share link. A value.
struct ZVOpenInFile {
  /// Moves the file into a folder of its own; it stays where it is when that fails.
  static ZVOpenInFile buildOpenInFileWithFileURL(const platform::Url& url);

  bool isLocalFile() const { return !sourcePath.isEmpty(); }
  /// Null unless it is a local picture.
  ui::Image thumbOfSizeMode(int size) const;

  QString name = {};
  /// 0 when it is not known.
  int64_t size = 0;
  QString sourcePath = {};
  // Of a share link
  QString thumbUrl = {};
  QString shareKey = {};
  /// The link holds nothing but notes, which lie in no folder.
  bool isNote = false;
};
