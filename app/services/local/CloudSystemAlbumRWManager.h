#pragma once

#include <QVariantMap>

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/OperationQueue.h"
#include "platform/foundation/text/Url.h"

/// Writes pictures and videos into the phone's album, one at a time in the order of the calls. Any
/// thread; completions run on any thread too.
/// The app does not use it yet.
class CloudSystemAlbumRWManager {
 public:
  using Completion = std::function<void(const platform::Url& assetUrl, const platform::Error&)>;

  static const std::shared_ptr<CloudSystemAlbumRWManager>& shareInstance();

  /// The metadata goes into a JPEG file as a comment; other formats are written as they are.
  static void cloudWriteImageDataToAlbum(const QByteArray& data, const QVariantMap& metadata,
                                         Completion completion);
  static void cloudWriteVideoToAlbum(const platform::Url& videoPathUrl, Completion completion);

 private:
  platform::OperationQueue rwAlbumQueue_{1};
};
