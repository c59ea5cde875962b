#pragma once

#include <QVariantMap>
#include <functional>
#include <optional>

#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Where the server's preview page of one file lies, and what that page needs to fetch the file. A
/// value.
struct OnlinePreview {
  /// Nullopt without an error: the server has no page for this kind of file.
  using Answer = std::function<void(const std::optional<OnlinePreview>&, const platform::Error&)>;

  /// Of the user's own file, or one of a shared folder. Answers on the main thread.
  static void fetch(const ZelvarFilePtr& file, Answer answer);

  QString domain;
  QString port;
  QString fileType;
  QString pageName;
  QByteArray downloadKey;
  QString cookie;

  QString pageUrl() const;
  /// Whether this address may be given the key and the cookie, and may send commands.
  bool isOnServer(const QString& url) const;
  /// The path is a folder inside an archive.
  QString initScript(const QString& path) const;
  /// For the log.
  OnlinePreview masked() const;
};
