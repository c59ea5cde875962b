#pragma once

#include <QByteArray>
#include <QString>

#include "sdk/login/wire/QRCodeTlvs.h"

namespace service {

/// The pictures that the login service draws, as PNG. Any thread; needs no fonts.

struct PictureCode {
  /// Four capitals.
  QString letters;
  QByteArray png;
};
PictureCode drawPictureCode();

/// The parameters are untrusted and kept within bounds. Empty when the text is too long.
QByteArray drawQrCode(const QString& text, const QRParams& params);

}  // namespace service
