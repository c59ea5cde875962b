#pragma once

#include <QFile>
#include <QString>
#include <functional>
#include <mutex>
#include <string>

namespace platform {

/// Turns untrusted files into another format with a program in a sandbox, one at a time, and keeps
/// the newest results by content. Any thread.
class SandboxConverter {
 public:
  struct Document {
    QString path;
    /// Only a hint: the content decides.
    QString extension;
    /// SHA-1 of the content. Without it, the file is read once more.
    QByteArray digest = {};
  };

  virtual ~SandboxConverter() = default;

  /// The path of the result. Null when the file is of another kind, is damaged or takes too long,
  /// when the programs are missing, and when `isWanted` has turned false. Blocks for seconds.
  QString convert(const Document& document, const std::function<bool()>& isWanted = {});

 protected:
  /// The script finds the file in /in and writes the result to its output.
  SandboxConverter(QString cacheFolder, std::string script, QString resultExtension)
      : cacheFolder_(std::move(cacheFolder)),
        script_(std::move(script)),
        resultExtension_(std::move(resultExtension)) {}

 private:
  virtual bool accepts(QFile& file, const QString& extension) const = 0;
  void dropOldResults() const;

  const QString cacheFolder_;
  const std::string script_;
  const QString resultExtension_;
  std::mutex converting_;
};

}  // namespace platform
