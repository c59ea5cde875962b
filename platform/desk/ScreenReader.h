#pragma once

#include <QLocalServer>

namespace desk {

class PhoneScreen;

/// Tells a test in another process which texts and pictures the window shows, and where, so that it
/// can aim a real mouse. Whoever connects to the socket gets one JSON object; what they send is not
/// read. Main thread.
class ScreenReader {
 public:
  /// The socket is a path. The screen outlives the reader.
  ScreenReader(const PhoneScreen& screen, const QString& socket);

 private:
  QByteArray describe() const;

  const PhoneScreen& screen_;
  QLocalServer server_;
};

}  // namespace desk
