#pragma once

#include <QString>
#include <functional>

#include "platform/foundation/Model.h"

class TZImageView;

/// What cells tell about an item of the cloud.
struct ItemLook {
  enum class Kind { other, file, note, dir };
  Kind kind = Kind::other;
  QString name;
  int64_t mtime = 0;     // milliseconds since 1970
  int64_t size = 0;      // bytes
  int64_t duration = 0;  // of a video, in milliseconds
  /// The cloud has a thumbnail of it.
  bool isThumbType = false;

  bool isFile() const { return kind == Kind::file || kind == Kind::note; }
};

/// Which picture stands for an item.
enum class ItemPicture {
  photo,     // its thumbnail; items that are not files change nothing
  listIcon,  // its thumbnail or cover, else the icon of its kind for a row
  gridIcon,  // the same for a tile
};

/// What the base screens ask of the cloud's models. Set once, at start, by whoever puts the app
/// together; until then every item is unknown. Main thread.
struct ItemServices {
  std::function<ItemLook(const platform::Model&)> look;
  /// The size is in pixels.
  std::function<void(TZImageView&, const platform::Model&, int size, ItemPicture)> showPicture;

  static void set(ItemServices services);

  static ItemLook lookOf(const platform::Model* model);
  static void show(TZImageView& view, const platform::Model* model, int size, ItemPicture picture);
};
