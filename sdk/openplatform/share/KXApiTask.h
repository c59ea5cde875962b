#pragma once

#include <QImage>
#include <QMap>

#include "sdk/openplatform/objects/KXApiMessage.h"

/// The work of the share API that waits for the network. Each task starts in a later pass; one
/// runs at a time, and one that finds another running fails at once. Main thread.
class KXApiTask {
 public:
  /// Both take a message with a KXApiURLObject and send it when they are done, have failed or have
  /// waited five seconds. The first fills its preview data, the second its preview address.
  static void downloadPreview(const KXApiMessage& message);
  static void uploadPreview(const KXApiMessage& message);

  static void getKXUinOnlineStatues(const QStringList& uins,
                                    std::function<void(const QMap<QString, bool>&)> answered);

  /// The middle of the picture, scaled down to fill the size; a smaller one as it is.
  static QImage scaledToFill(const QImage& image, QSize size);
};
