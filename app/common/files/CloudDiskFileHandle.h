#pragma once

#include <QByteArray>
#include <memory>
#include <optional>

#include "app/common/files/Coding.h"
#include "base/Files.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/text/Url.h"

/// An open file that keeps its own record of the position and computes digests in bounded memory.
/// For one thread at a time.
class CloudDiskFileHandle {
 public:
  virtual ~CloudDiskFileHandle() = default;

  /// Null when the file cannot be opened; always for photo-library addresses. Opening for writing
  /// makes what is missing and keeps what is there.
  static std::shared_ptr<CloudDiskFileHandle> fileHandleForReadingAtPath(const QString& path);
  static std::shared_ptr<CloudDiskFileHandle> fileHandleForWritingAtPath(const QString& path);
  static std::shared_ptr<CloudDiskFileHandle> fileHandleForReadingAtURL(const platform::Url& url);
  static std::shared_ptr<CloudDiskFileHandle> fileHandleForWritingAtURL(const platform::Url& url);

  static QByteArray calulateShaWithData(const QByteArray& bytes) { return SHAData(bytes); }

  virtual uint64_t offsetInFile() { return offset_; }
  virtual uint64_t seekToEndOfFile() { return offset_; }
  virtual void seekToFileOffset(uint64_t offset) { offset_ = offset; }
  virtual void synchronizeFile() {}
  virtual void writeData(const QByteArray&) {}
  /// Null, and error() set, when reading fails; empty at the end.
  virtual QByteArray readDataOfLength(size_t) { return {}; }
  virtual QByteArray readDataToEndOfFile() { return {}; }
  virtual int64_t fileSize() { return 0; }

  /// Raw digests of the whole content, as far as asked for. False when it cannot be read to its
  /// end; then nothing is set. The position stays.
  bool calculateMD5(QByteArray* md5, QByteArray* sha);

  /// The last operation that failed.
  const platform::Error& error() const { return error_; }

 protected:
  uint64_t offset_ = 0;
  platform::Error error_;
};

/// A file of this machine.
class CloudLocalFileHandle final : public CloudDiskFileHandle {
 public:
  static std::shared_ptr<CloudLocalFileHandle> initWithPathForReading(const QString& path);
  static std::shared_ptr<CloudLocalFileHandle> initWithPathForWriting(const QString& path);

  uint64_t offsetInFile() override;
  uint64_t seekToEndOfFile() override;
  void seekToFileOffset(uint64_t offset) override;
  void synchronizeFile() override;
  void writeData(const QByteArray& bytes) override;
  QByteArray readDataOfLength(size_t length) override;
  QByteArray readDataToEndOfFile() override;
  int64_t fileSize() override;

 private:
  CloudLocalFileHandle(QString path, base::File file)
      : filePath_(std::move(path)), fileHandle_(std::move(file)) {}
  void check(bool succeeded);

  const QString filePath_;
  base::File fileHandle_;
};
