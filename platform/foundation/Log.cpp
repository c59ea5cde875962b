#include "platform/foundation/Log.h"

namespace platform {
namespace {

base::LogLevel levelOf(QtMsgType type) {
  switch (type) {
    case QtDebugMsg:
      return base::LogLevel::debug;
    case QtInfoMsg:
      return base::LogLevel::info;
    case QtWarningMsg:
      return base::LogLevel::warning;
    default:
      return base::LogLevel::error;
  }
}

void pass(QtMsgType type, const QMessageLogContext&, const QString& text) {
  // The web engine asks for OpenGL, which it is then told to do without.
  if (text.startsWith("QXcbIntegration: Cannot create platform OpenGL context")) return;
  log(levelOf(type), "Qt", text);
}

}  // namespace

void catchQtMessages() {
  qInstallMessageHandler(&pass);
}

}  // namespace platform
