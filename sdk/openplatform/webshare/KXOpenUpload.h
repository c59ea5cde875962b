#pragma once

#include "platform/ui/Object.h"
#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/http/MarvaneRequest.h"

/// Uploads the picture of a share when the web share page asks for it. Main thread.
class KXOpenUpload : public ui::Object {
 public:
  /// Gets {"data": the answer or the failure, "context": the page's own value}.
  using Completion = std::function<void(const QVariantMap&)>;

  /// The picture, or where to fetch it.
  QByteArray uploadImageData;
  platform::Url uploadImageUrl;

  uint32_t getUploadID() { return nextUploadId_++; }
  /// `options` are the page's: "openid", "access_token", "url", "timeout", "quality",
  /// "upload_opts", "context". Takes the place of an upload that is running.
  void postUploadImage(const openplatform::Fields& options, Completion completion);
  /// Forgets the picture, too.
  void cancelUpload();

 private:
  void httpPost();
  QByteArray compressImage() const;
  platform::HttpRequest requestFor(const QByteArray& image) const;
  void loaded(const platform::HttpResponse& response, const platform::Error& error);
  void fail(int code, const QString& message, int httpCode);
  void finish(const QVariant& data, bool succeeded);

  uint32_t nextUploadId_ = 1;
  openplatform::Fields options_;
  Completion completion_;
  MarvaneRequest::Connection connection_;
};
