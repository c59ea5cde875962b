#pragma once

#include <QSizeF>
#include <QString>
#include <functional>

#include "platform/ui/view/Image.h"

/// How one picture was downloaded, for the reports on the quality of transfers.
struct ImageTransfer {
  int64_t uin = 0;
  int errCode = 0;
  QString serverIp;
  QString url;
  QString path;
  int64_t milliseconds = 0;
  QSizeF thumbSize;
};

/// What the picture pipeline asks of the parts of the app that stand on it. Set once, at start, by
/// whoever puts the app together. The functions are called from any thread.
struct ImageServices {
  std::function<void(const ImageTransfer&)> report;

  static void set(ImageServices services);
  static ImageServices current();
};
