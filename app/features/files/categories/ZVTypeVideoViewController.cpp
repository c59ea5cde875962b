#include "app/features/files/categories/ZVTypeVideoViewController.h"

ZVTypeVideoViewController::ZVTypeVideoViewController()
    : BrowserListViewController({.emptyImage = "img_empty_video",
                                 .emptyText = "视频列表为空",
                                 .emptyDetail = "从电脑上传视频，手机上也可以播放",
                                 .tapCode = 31023,
                                 .menuCode = 31024}) {}

void ZVTypeVideoViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  loadCategory(Category::videos, refresh);
}

QString ZVTypeVideoViewController::footerViewText() const {
  return QString("%1个视频").arg(itemCount());
}
