#include "app/features/clipboard/SendDataModel.h"

#include <QFileInfo>

#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"

namespace {

const QString CLIP_TEXT_KEY = QStringLiteral("CLIP_TEXT_KEY");
const QString kSentTextKey = QStringLiteral("SENT_TEXT_KEY");
const QString kVersionBeforeKey = QStringLiteral("VERSION_BEFORE_KEY");
const QString kArrivedVersionKey = QStringLiteral("ARRIVED_VERSION_KEY");

}  // namespace

SendDataModel::SendDataModel(QString savedPath) : savedPath_(std::move(savedPath)) {
  const auto bytes = platform::files::read(savedPath_);
  const QVariantMap kept = bytes ? platform::Archive::read(*bytes).toMap() : QVariantMap();
  clipText_ = kept.value(CLIP_TEXT_KEY).toString();
  arrivedVersion_ = kept.value(kArrivedVersionKey).toLongLong();
  if (kept.contains(kSentTextKey)) {
    unconfirmed_ = {kept[kSentTextKey].toString(), kept[kVersionBeforeKey].toLongLong()};
  }
}

void SendDataModel::setClipText(const QString& text) {
  if (std::exchange(clipText_, text) != text) write();
}

void SendDataModel::setUnconfirmed(SentText sent) {
  unconfirmed_ = std::move(sent);
  write();
}

void SendDataModel::setArrived(const QString& text, int64_t version) {
  if (unconfirmed_ && unconfirmed_->text == text) unconfirmed_.reset();
  arrivedVersion_ = std::max(arrivedVersion_, version);
  write();
}

void SendDataModel::write() const {
  QVariantMap kept{{CLIP_TEXT_KEY, clipText_}, {kArrivedVersionKey, qlonglong{arrivedVersion_}}};
  if (unconfirmed_) {
    kept[kSentTextKey] = unconfirmed_->text;
    kept[kVersionBeforeKey] = qlonglong{unconfirmed_->versionBefore};
  }
  platform::files::createFolder(QFileInfo(savedPath_).path());
  platform::files::replace(savedPath_, platform::Archive::write(kept));
}
