#pragma once

#include <QList>
#include <QMap>
#include <functional>

#include "platform/foundation/text/Url.h"

namespace platform {

/// Opens links with whatever program of the phone knows their scheme. On the main thread.
class UrlOpener {
 public:
  using Program = std::function<void(const Url&)>;

  /// An installed program. None removes it.
  void install(const QString& scheme, Program program);
  bool canOpen(const Url& url) const;
  /// The program gets the link in a later pass, also when that is us. False when there is none.
  bool open(const Url& url);

  /// The latest that were opened, in order.
  const QList<Url>& opened() const { return opened_; }

 private:
  static bool isOwn(const Url& url);

  QMap<QString, Program> programs_;  // schemes in lower case
  QList<Url> opened_;
};

}  // namespace platform
