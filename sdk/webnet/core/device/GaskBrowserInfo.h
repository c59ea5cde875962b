#pragma once

#include <QByteArray>
#include <QString>
#include <mutex>

#include "platform/foundation/queues/Queue.h"

namespace webnet {

/// The library's stored identity towards its servers. Shared; any thread.
class GaskBrowserInfo {
 public:
  static constexpr qsizetype kGuidSize = 16;

  /// Which domain white lists the library holds.
  struct ListVersion {
    int64_t timestamp = 0;
    QString contentMd5;
  };

  GaskBrowserInfo();

  /// Sixteen "0" characters until one is known.
  QByteArray guidData() const;
  bool isGuidValid() const;
  /// Thirty-two "0" characters while the GUID is not valid.
  QByteArray hexGuidString() const;
  /// For request headers: the first valid GUID of this run, even when another has been stored.
  QByteArray getQGuid() const;
  void setGuid(const QByteArray& guid);

  ListVersion listVersion() const;
  void setListVersion(const ListVersion& version);

  /// Writes later, on a queue of its own.
  void saveToFile();

 private:
  mutable std::mutex mutex_;
  QByteArray guid_;
  QByteArray headerGuid_;
  ListVersion listVersion_;
  const platform::Queue serialQueue_{QStringLiteral("GaskInfo.SerialQueue")};
};

}  // namespace webnet
