#include "sdk/cloud/model/ZelvarNote.h"

#include <QCryptographicHash>
#include <QtEndian>

#include "platform/foundation/Deployment.h"

namespace {

constexpr qsizetype schemeLength = 7;  // of "http://"

/// The host that serves the pictures of notes, where the last part of an address names the size.
bool isOfPictureStore(const QString& url) {
  const auto host = platform::deploymentText("notes.picture_host");
  return !host.isEmpty() && url.contains(host);
}

}  // namespace

QString ZelvarNote::realThumbUrl() const {
  if (const QString stored = storedThumbUrl(); !stored.isNull()) return stored;
  QString url = thumbUrl();
  if (url.size() < schemeLength) return {};
  if (isOfPictureStore(url)) url = url.left(url.lastIndexOf('/') + 1) + "70";
  write(storedThumbUrl_, url);
  return url;
}

QString ZelvarNote::thumbURLWithSize(int64_t size) const {
  return size == 64 || size == 128 || size == 256 ? realThumbUrl() : thumbUrl();
}

QString ZelvarNote::downloadKey() const {
  const QString url = thumbUrl();
  if (url.size() <= schemeLength) return fid();
  // The key names a file, so it must be the same in every run; Qt's own hash need not be.
  const QByteArray digest = QCryptographicHash::hash(url.toUtf8(), QCryptographicHash::Sha1);
  return QString::number(qFromBigEndian<quint64>(digest.constData()));
}
