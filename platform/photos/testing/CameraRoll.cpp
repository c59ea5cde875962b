#include "platform/photos/testing/CameraRoll.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QImage>

namespace platform::photos::testing {

void writePhoto(const QString& path, int number, QSize size) {
  constexpr int64_t kFirstTaken = 1'500'000'000;
  QImage image(size, QImage::Format_RGB32);
  image.fill(QColor::fromHsv(number * 47 % 360, 160, 220));
  image.setText("number", QString::number(number));
  QDir().mkpath(QFileInfo(path).path());
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly) && image.save(&file, "JPEG") && file.flush());
  ASSERT_TRUE(file.setFileTime(QDateTime::fromSecsSinceEpoch(kFirstTaken + 60 * number, Qt::UTC),
                               QFileDevice::FileModificationTime));
}

}  // namespace platform::photos::testing
