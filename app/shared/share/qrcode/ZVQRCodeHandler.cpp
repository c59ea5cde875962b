#include "app/shared/share/qrcode/ZVQRCodeHandler.h"

#include <qrencode.h>

namespace {

/// One pixel for each module, with a border of one.
QImage symbolOf(const QByteArray& message) {
  const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
      QRcode_encodeData(static_cast<int>(message.size()),
                        reinterpret_cast<const unsigned char*>(message.constData()), 0,
                        QR_ECLEVEL_H),
      QRcode_free);
  if (!code) return {};
  QImage symbol(code->width + 2, code->width + 2, QImage::Format_RGB32);
  symbol.fill(Qt::white);
  for (int y = 0; y < code->width; ++y) {
    for (int x = 0; x < code->width; ++x) {
      if (code->data[y * code->width + x] & 1) symbol.setPixel(x + 1, y + 1, qRgb(0, 0, 0));
    }
  }
  return symbol;
}

}  // namespace

ui::Image ZVQRCodeHandler::encodeText(const QString& text, QSize imageSize) {
  const QByteArray message = text.toLatin1();
  if (QString::fromLatin1(message) != text) return {};
  const QImage symbol = symbolOf(message);
  if (symbol.isNull()) return {};
  const int side = std::max(imageSize.width(), imageSize.height());
  return ui::Image(symbol.scaled(side, side));
}
