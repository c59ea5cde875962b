#include "app/shared/images/TZImageDataSource.h"

#include "app/common/settings/CommonSources.h"
#include "app/services/account/reports/UMLogger.h"
#include "app/shared/images/TZImageUtil.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Url.h"
#include "platform/media/Pictures.h"
#include "platform/net/HttpClient.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/view/Screen.h"
#include "sdk/transfer/download/DownloadErrors.h"
#include "sdk/transfer/download/DownloadSDK.h"

using platform::Error;
using platform::Queue;
using ui::Image;

namespace {

const QString kPhotoScheme = QStringLiteral("phasset://");
const QString kFileNotFound = QStringLiteral("file not found");
const QString kFileInvalid = QStringLiteral("filedata is invalid");

/// Lists keep the addresses with which they came, but a cloud on this computer may have moved to
/// another port since.
QString currentAddress(const QString& url) {
  const QString loopback = QStringLiteral("http://127.0.0.1:");
  const QString cloud = platform::deploymentText("web.origin");
  if (!url.startsWith(loopback) || !cloud.startsWith(loopback)) return url;
  const qsizetype path = url.indexOf('/', loopback.size());
  return path < 0 ? url : cloud + url.mid(path);
}

/// Tells the caller of a picture, or that it could not be made.
void answer(const TZImageRequest& request, const Image& image, const QString& ifNone,
            const TZImageCallback& callback) {
  if (image) return callback(request, image, {}, 1);
  callback(request, {}, TZImageUtil::error(ifNone), 0);
}

bool isDiskFull(const Error& error) {
  return error.domain == kDownloadErrorDomain && error.code == kDownloadNotStored;
}

/// What a full disk does not keep can be shown all the same.
void fetchIntoMemory(const TZImageRequest& request, QSizeF size, const TZImageCallback& callback) {
  platform::HttpClient().fetch({.url = currentAddress(request.url())},
                               [=](const platform::HttpResponse& response, const Error& error) {
                                 Queue::global().async([=] {
                                   if (error) return callback(request, {}, error, 1);
                                   answer(request, decodePicture(response.body, size), kFileInvalid,
                                          callback);
                                 });
                               });
}

void download(const TZImageRequest& request, QSizeF size, const TZImageCallback& callback) {
  const int64_t start = base::clock().monotonicMs();
  DownloadSDK::sharedInstance()->requestWithURL(
      currentAddress(request.url()), request.key(), {}, {},
      [request, size, callback, start](const QVariant& result, const QString& url,
                                       const Error& error, const QString& serverIp) {
        if (isDiskFull(error)) return fetchIntoMemory(request, size, callback);
        const int64_t milliseconds = base::clock().monotonicMs() - start;
        Queue::global().async([=] {
          const QString path = result.toString();
          if (error) {
            callback(request, {}, error, 1);
          } else {
            const QByteArray file = platform::files::read(path).value_or(QByteArray());
            answer(request, decodePicture(file, size), kFileInvalid, callback);
          }
          UMLogger::reportlogV2({.uin = CommonSources::currentUin(),
                                 .errCode = error.code,
                                 .serverIp = serverIp,
                                 .size = static_cast<int64_t>(size.height()),
                                 .url = url,
                                 .fileId = "",
                                 .name = path,
                                 .sha = "",
                                 .path = path,
                                 .milliseconds = milliseconds,
                                 .thumbSize = size});
        });
      });
}

}  // namespace

Image decodePicture(const QByteArray& file, QSizeF size) {
  const QSize pixels = (size * ui::Screen::main().scale()).toSize();
  return Image(platform::media::decodePicture(file, {pixels, true}));
}

bool TZImageDataSourceForDownloadSDK::isValidRequest(const TZImageRequest& request) const {
  return request.url().startsWith("http://") || request.url().startsWith("https://");
}

void TZImageDataSourceForDownloadSDK::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                                       TZImageCallback callback) const {
  Queue::global().async([request, size, callback = std::move(callback)] {
    const QByteArray stored = DownloadKeyCache::sharedInstance().cacheForURL(request.key());
    if (const Image image = decodePicture(stored, size)) return callback(request, image, {}, 1);
    const DownloadCache& cache = DownloadCache::sharedInstance();
    if (cache.hasCachedForURL(request.url())) {
      const Image image = decodePicture(cache.cacheForURL(request.url()), size);
      return answer(request, image, kFileInvalid, callback);
    }
    download(request, size, callback);
  });
}

bool TZImageDataSourceForPhotoKit::isValidRequest(const TZImageRequest& request) const {
  return request.url().contains(kPhotoScheme);
}

void TZImageDataSourceForPhotoKit::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                                    TZImageCallback callback) const {
  const qsizetype scheme = request.url().lastIndexOf(kPhotoScheme);
  const QString identifier = request.url().mid(scheme + kPhotoScheme.size());
  // Off the main thread: the first look at the library reads its folder.
  Queue::global().async([=] {
    const auto& library = platform::photos::PhotoLibrary::shared();
    const auto asset = library->snapshot()->assetWithIdentifier(identifier);
    const Image image(asset ? library->image(*asset, {(size * 2).toSize(), true}) : QImage());
    answer(request, image, asset ? kFileInvalid : kFileNotFound, callback);
  });
}

bool TZImageDataSourceForFile::isValidRequest(const TZImageRequest& request) const {
  return request.url().startsWith("file://");
}

void TZImageDataSourceForFile::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                                TZImageCallback callback) const {
  // Not here: that would be the main thread, which has a screen to paint.
  Queue::global().async([request, size, callback = std::move(callback)] {
    const auto file = platform::files::read(platform::Url(request.url()).path());
    const Image image = decodePicture(file.value_or(QByteArray()), size);
    answer(request, image, file ? kFileInvalid : kFileNotFound, callback);
  });
}

bool TZImageDataSourceDefault::isValidRequest(const TZImageRequest& request) const {
  return !request.url().isEmpty();
}

void TZImageDataSourceDefault::imageWithRequest(const TZImageRequest& request, QSizeF,
                                                TZImageCallback callback) const {
  answer(request, Image::named(request.url()), QStringLiteral("can't find image"), callback);
}
