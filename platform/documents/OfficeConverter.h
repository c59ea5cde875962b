#pragma once

#include <QString>
#include <functional>
#include <mutex>

namespace platform {

/// Turns office files into PDF with LibreOffice in a sandbox, one at a time, and keeps the newest
/// results by content. Any thread.
class OfficeConverter {
 public:
  struct Document {
    QString path;
    /// Only a hint: the content decides.
    QString extension;
    /// SHA-1 of the content. Without it, the file is read once more.
    QByteArray digest = {};
  };

  explicit OfficeConverter(QString cacheFolder) : cacheFolder_(std::move(cacheFolder)) {}

  /// The path of the PDF. Null when the file is no office file, is damaged or takes too long, when
  /// the programs are missing, and when `isWanted` has turned false. Blocks for seconds.
  QString convert(const Document& document, const std::function<bool()>& isWanted = {});

 private:
  void dropOldResults() const;

  const QString cacheFolder_;
  std::mutex converting_;
};

}  // namespace platform
