#include "app/features/clipboard/SendDataModel.h"

#include <QFileInfo>

#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

const QString CLIP_TEXT_KEY = QStringLiteral("CLIP_TEXT_KEY");
const QString kSentTextKey = QStringLiteral("SENT_TEXT_KEY");
const QString kRequestNameKey = QStringLiteral("REQUEST_NAME_KEY");

}  // namespace

SendDataModel::SendDataModel(QString savedPath) : savedPath_(std::move(savedPath)) {
  const auto bytes = platform::files::read(savedPath_);
  const QVariantMap kept = bytes ? platform::Archive::read(*bytes).toMap() : QVariantMap();
  clipText_ = kept.value(CLIP_TEXT_KEY).toString();
  sentText_ = kept.value(kSentTextKey).toString();
  requestName_ = kept.value(kRequestNameKey).toString();
}

void SendDataModel::setClipText(const QString& text) {
  if (std::exchange(clipText_, text) != text) write();
}

QString SendDataModel::requestNameFor(const QString& text) {
  if (requestName_.isEmpty() || sentText_ != text) {
    sentText_ = text;
    requestName_ = ZelvarSDK::newRequestName();
    write();
  }
  return requestName_;
}

void SendDataModel::setArrived(const QString& text) {
  if (sentText_ != text) return;
  sentText_ = requestName_ = {};
  write();
}

void SendDataModel::write() const {
  const QVariantMap kept{
      {CLIP_TEXT_KEY, clipText_}, {kSentTextKey, sentText_}, {kRequestNameKey, requestName_}};
  platform::files::createFolder(QFileInfo(savedPath_).path());
  platform::files::replace(savedPath_, platform::Archive::write(kept));
}
