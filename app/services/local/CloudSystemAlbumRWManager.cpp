#include "app/services/local/CloudSystemAlbumRWManager.h"

#include <QJsonDocument>

#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Process.h"
#include "platform/media/Videos.h"
#include "platform/photos/PhotoLibrary.h"

using platform::OperationQueue;
using platform::photos::PhotoLibrary;

namespace {

PhotoLibrary::Created finishing(CloudSystemAlbumRWManager::Completion completion,
                                OperationQueue::Done done) {
  return [=](const QString& localID, const platform::Error& error) {
    const auto& library = PhotoLibrary::shared();
    const auto asset = library->snapshot()->assetWithIdentifier(localID);
    const auto url =
        asset ? platform::Url::fromFile(library->source(*asset).path) : platform::Url();
    if (completion) completion(url, error);
    done();
  };
}

QByteArray withMetadata(QByteArray data, const QVariantMap& metadata) {
  if (metadata.isEmpty() || platform::media::pictureExtension(data) != "jpg") return data;
  const QByteArray comment = QJsonDocument::fromVariant(metadata).toJson(QJsonDocument::Compact);
  const qsizetype length = comment.size() + 2;
  if (length > 0xFFFF) return data;
  // Behind the application segments, which readers expect first.
  const auto byte = [&](qsizetype at) { return at < data.size() ? uchar(data[at]) : 0; };
  qsizetype at = 2;
  while (byte(at) == 0xFF && (byte(at + 1) & 0xF0) == 0xE0)
    at += 2 + byte(at + 2) * 256 + byte(at + 3);
  if (at > data.size()) return data;
  return data.insert(at, QByteArray("\xFF\xFE") + char(length >> 8) + char(length) + comment);
}

}  // namespace

const std::shared_ptr<CloudSystemAlbumRWManager>& CloudSystemAlbumRWManager::shareInstance() {
  return base::shared<CloudSystemAlbumRWManager>();
}

void CloudSystemAlbumRWManager::cloudWriteImageDataToAlbum(const QByteArray& data,
                                                           const QVariantMap& metadata,
                                                           Completion completion) {
  shareInstance()->rwAlbumQueue_.add({.start = [=](OperationQueue::Done done) {
    PhotoLibrary::shared()->createAssetFromData(withMetadata(data, metadata),
                                                finishing(completion, std::move(done)));
  }});
}

void CloudSystemAlbumRWManager::cloudWriteVideoToAlbum(const platform::Url& videoPathUrl,
                                                       Completion completion) {
  shareInstance()->rwAlbumQueue_.add({.start = [=](OperationQueue::Done done) {
    if (!platform::media::probeVideo(videoPathUrl.path())) {
      if (completion) completion({}, cloudErrorWithCodeDesc(-1, "此视频格式无法保存至相册"));
      return;
    }
    PhotoLibrary::shared()->createAssetFromFile(videoPathUrl.path(),
                                                platform::photos::MediaType::video,
                                                finishing(completion, std::move(done)));
  }});
}
