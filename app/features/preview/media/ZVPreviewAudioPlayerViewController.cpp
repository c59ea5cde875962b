#include "app/features/preview/media/ZVPreviewAudioPlayerViewController.h"

#include <QFileInfo>

bool ZVPreviewAudioPlayerViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && file->type() == ZelvarFile::audio;
}

void ZVPreviewAudioPlayerViewController::decorate(const std::shared_ptr<PlayerView>& player) {
  QStringList details;
  if (const ZelvarMusicInfoPtr tags = currentFile()->musicInfo()) {
    details = {tags->singer_name(), tags->album_name()};
    details.removeAll(QString());
  }
  player->setPoster(ui::Image::named("player_img_music"));
  player->setCaption(QFileInfo(currentFile()->name()).completeBaseName(), details.join(" · "));
}

std::function<void(bool)> ZVPreviewAudioPlayerViewController::playingObserver() const {
  return [center = platform::NotificationCenter::shared()](bool isPlaying) {
    center->post(isPlaying ? kMusicDidStartNotification : kMusicDidStopNotification);
  };
}
