#include "app/features/clipboard/SendDataModel.h"

#include <QFileInfo>

#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"

namespace {

const QString CLIP_TEXT_KEY = QStringLiteral("CLIP_TEXT_KEY");

}  // namespace

SendDataModel::SendDataModel(QString savedPath) : savedPath_(std::move(savedPath)) {
  if (const auto bytes = platform::files::read(savedPath_)) {
    clipText_ = platform::Archive::read(*bytes).toMap().value(CLIP_TEXT_KEY).toString();
  }
}

void SendDataModel::setClipText(const QString& text) {
  if (std::exchange(clipText_, text) == text) return;
  platform::files::createFolder(QFileInfo(savedPath_).path());
  platform::files::replace(savedPath_,
                           platform::Archive::write(QVariantMap{{CLIP_TEXT_KEY, text}}));
}
