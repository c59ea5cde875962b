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
  log(levelOf(type), "Qt", text);
}

}  // namespace

void catchQtMessages() {
  qInstallMessageHandler(&pass);
}

}  // namespace platform
