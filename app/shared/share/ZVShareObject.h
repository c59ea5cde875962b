#pragma once

#include <functional>

#include "platform/foundation/Error.h"
#include "platform/ui/view/Image.h"
#include "sdk/cloud/model/ModelTypes.h"

/// What a share target needs to know of some cloud items. A value; fetch it on the main thread.
struct ZVShareObject {
  /// The parts that are fetched only on demand, joined with |.
  enum Part { kLink = 1, kImageData = 2 };
  using Completion = std::function<void(const ZVShareObject& object, const platform::Error& error)>;
  using LinkCompletion = std::function<void(const QString& link, const platform::Error& error)>;

  /// Calls back once: at once for an empty list, else later on main, with the first error or when
  /// all is there. A thumbnail that fails or is late is replaced by an icon.
  static void fetchShareObject(const ZelvarItemList& items, int parts, Completion completion);
  /// Calls back later on main. Tells the user itself when the service gave no link.
  static void fetchShareLink(const ZelvarItemList& items, LinkCompletion completion);

  /// The one picture that is all of the items, else null.
  ZelvarFilePtr singlePhoto() const;

  ZelvarItemList items;
  QString title;
  QString detail;
  /// Square when it shows the item itself.
  ui::Image thumb;
  /// The JPEG of a single photo.
  QByteArray imageData;
  QString url;
};

/// What the user reads when no link could be had.
QString shareLinkErrorDesc(const platform::Error& error);
