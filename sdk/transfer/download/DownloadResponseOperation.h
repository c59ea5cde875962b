#pragma once

#include <QVariant>
#include <memory>

#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadRequestOperation.h"

/// What becomes of a finished download: the path of a file, bytes or a picture; or why nothing
/// does.
struct DownloadResult {
  QVariant value;
  platform::Error error;
};

/// Works on the result of a download before its callers get it. The one that it decorates works
/// first. Any thread.
class DownloadResponseOperation {
 public:
  explicit DownloadResponseOperation(std::shared_ptr<DownloadResponseOperation> decoration = {})
      : decoration_(std::move(decoration)) {}
  virtual ~DownloadResponseOperation() = default;

  DownloadResult processRequest(const DownloadRequestOperation& request,
                                const QVariant& response) const;
  /// Whether it reads the file, which takes its time.
  bool readsFile(const DownloadRequestOperation& request) const;
  /// Whether the other one makes the same of a file.
  bool isLike(const DownloadResponseOperation& other) const;

 protected:
  virtual DownloadResult process(const DownloadRequestOperation&, DownloadResult result) const {
    return result;
  }
  virtual bool needsContent(const DownloadRequestOperation&) const { return false; }

 private:
  const std::shared_ptr<DownloadResponseOperation> decoration_;
};

/// Moves the result into the cache, under the download's key. Without a key nothing is stored.
class CacheResponseOperation : public DownloadResponseOperation {
 public:
  using DownloadResponseOperation::DownloadResponseOperation;

 protected:
  DownloadResult process(const DownloadRequestOperation& request,
                         DownloadResult result) const override;
  virtual DownloadKeyCache& downloadKeyCache() const { return DownloadKeyCache::sharedInstance(); }
};

class ImageCacheResponseOperation final : public CacheResponseOperation {
 public:
  using CacheResponseOperation::CacheResponseOperation;

 protected:
  DownloadKeyCache& downloadKeyCache() const override {
    return DownloadKeyCache::sharedInstanceForImage();
  }
};

class AudioCacheResponseOperation final : public CacheResponseOperation {
 public:
  using CacheResponseOperation::CacheResponseOperation;

 protected:
  DownloadKeyCache& downloadKeyCache() const override {
    return DownloadKeyCache::sharedInstanceForAudio();
  }
};

/// Lets a file through only if it is what was asked for, and removes it else: the sign-in page of a
/// hotspot comes as a success, too, and a disk of the cloud may have damaged it. Reads the content
/// only where it has not come at once.
class ContentCheckResponseOperation final : public DownloadResponseOperation {
 public:
  /// Without a SHA-1, whatever has the size passes.
  ContentCheckResponseOperation(int64_t size, QByteArray sha1)
      : size_(size), sha1_(std::move(sha1)) {}

 protected:
  DownloadResult process(const DownloadRequestOperation& request,
                         DownloadResult result) const override;
  bool needsContent(const DownloadRequestOperation& request) const override;

 private:
  const int64_t size_;
  const QByteArray sha1_;
};

/// Makes a QImage of a file or of bytes, of every format that Qt reads.
class ImageDecodeResponseOperation final : public DownloadResponseOperation {
 public:
  using DownloadResponseOperation::DownloadResponseOperation;

 protected:
  DownloadResult process(const DownloadRequestOperation& request,
                         DownloadResult result) const override;
  bool needsContent(const DownloadRequestOperation&) const override { return true; }
};

/// For callers that read no WebP: makes a QImage of it and removes its file. Whatever else arrives
/// stays as it is.
class WebpDecodeResponseOperation final : public DownloadResponseOperation {
 public:
  using DownloadResponseOperation::DownloadResponseOperation;

 protected:
  DownloadResult process(const DownloadRequestOperation& request,
                         DownloadResult result) const override;
  bool needsContent(const DownloadRequestOperation&) const override { return true; }
};
