#pragma once

#include <QFile>
#include <QString>
#include <functional>
#include <mutex>
#include <set>
#include <string>

#include "platform/sandbox/Places.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {

/// Turns untrusted files into another format with a program in a sandbox, and keeps the newest
/// results by content. Nobody waits long for others: what takes longer than a moment goes on in a
/// place of its own, or begins anew there once it is free. Any thread.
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
  /// Whether it has taken too long. This run of the program does not try it again.
  bool isTooLarge(const QByteArray& digest) const;

 protected:
  /// The script finds the file in /in and writes the result to its output.
  SandboxConverter(QString cacheFolder, std::string script, QString resultExtension)
      : cacheFolder_(std::move(cacheFolder)),
        script_(std::move(script)),
        resultExtension_(std::move(resultExtension)) {}

 private:
  virtual bool accepts(QFile& file, const QString& extension) const = 0;
  /// The result appears in one step.
  bool run(const SandboxJob& job, const QString& result) const;
  void noteTooLarge(const QByteArray& digest);
  void dropOldResults() const;

  const QString cacheFolder_;
  const std::string script_;
  const QString resultExtension_;
  Places turns_;  // for those who ask for the same content
  Places short_{1};
  Places long_{1};
  mutable std::mutex mutex_;
  std::set<QByteArray> tooLarge_;
};

}  // namespace platform
