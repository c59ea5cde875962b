#include <gtest/gtest.h>

#include <QImage>

#include "service/login/LoginPictures.h"

namespace service {
namespace {

TEST(LoginPictures, EveryPictureCodeFitsIntoAReply) {
  for (int i = 0; i < 100; ++i) {
    const PictureCode picture = drawPictureCode();
    ASSERT_EQ(picture.letters.size(), 4);
    ASSERT_LT(picture.png.size(), 8000);
  }
}

TEST(LoginPictures, AQrCodeHasItsMarginAndFinderWhateverSizeIsAskedFor) {
  QRParams params;
  const QImage usual = QImage::fromData(drawQrCode("http://127.0.0.1/qr?k=abc", params));
  EXPECT_EQ(usual.pixelColor(11, 11), Qt::white);
  EXPECT_EQ(usual.pixelColor(12, 12), Qt::black);
  EXPECT_EQ(usual.pixelColor(15, 15), Qt::white);
  params.dwQRSize = params.dwQRMargin = params.dwQREcLevel = 1'000'000;
  const QByteArray largest = drawQrCode("http://127.0.0.1/qr?k=abc", params);
  EXPECT_FALSE(largest.isEmpty());
  EXPECT_LT(largest.size(), 30'000);
}

}  // namespace
}  // namespace service
