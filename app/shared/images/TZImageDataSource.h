#pragma once

#include "app/shared/images/TZImageRequest.h"

/// Turns requests of one kind into decoded pictures. Keeps no state: any thread.
class TZImageDataSource {
 public:
  virtual ~TZImageDataSource() = default;
  virtual bool isValidRequest(const TZImageRequest& request) const = 0;
  /// Calls back on any thread. The size, in points, says how much detail will be seen.
  virtual void imageWithRequest(const TZImageRequest& request, QSizeF size,
                                TZImageCallback callback) const = 0;
};

/// "http://" and "https://": what is stored on the phone, else a download.
class TZImageDataSourceForDownloadSDK final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override;
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        TZImageCallback callback) const override;
};

/// "phasset://" and the identifier of a photo in the phone's library.
class TZImageDataSourceForPhotoKit final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override;
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        TZImageCallback callback) const override;
};

/// "file://".
class TZImageDataSourceForFile final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override;
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        TZImageCallback callback) const override;
};

/// The client's own pictures by name.
class TZImageDataSourceDefault final : public TZImageDataSource {
 public:
  bool isValidRequest(const TZImageRequest& request) const override;
  void imageWithRequest(const TZImageRequest& request, QSizeF size,
                        TZImageCallback callback) const override;
};

/// Decodes a picture file with as much detail as a view of this size, in points, can show; all of
/// it for an empty size.
ui::Image decodePicture(const QByteArray& file, QSizeF size);
