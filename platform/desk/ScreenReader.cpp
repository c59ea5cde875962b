#include "platform/desk/ScreenReader.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>

#include "base/Log.h"
#include "platform/desk/PhoneScreen.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/touch/TouchRouter.h"

namespace desk {
namespace {

QJsonArray toJson(const QRectF& frame) {
  return {frame.x(), frame.y(), frame.width(), frame.height()};
}

}  // namespace

ScreenReader::ScreenReader(const PhoneScreen& screen, const QString& socket) : screen_(screen) {
  server_.setSocketOptions(QLocalServer::UserAccessOption);
  QObject::connect(&server_, &QLocalServer::newConnection, &server_, [this] {
    QLocalSocket* const connection = server_.nextPendingConnection();
    QObject::connect(connection, &QLocalSocket::disconnected, connection, &QObject::deleteLater);
    connection->write(describe());
    connection->disconnectFromServer();  // when all is written
  });
  if (!server_.listen(socket)) {
    base::logError("UI", "no screen reader: " + server_.errorString().toStdString());
  }
}

QByteArray ScreenReader::describe() const {
  QJsonArray items;
  for (const ui::Driver::Found& found : ui::Driver::findAll()) {
    const bool takesPress = ui::Screen::main().touches().takesPress(found.frame.center());
    items << QJsonObject{{"what", found.what.value},
                         {"isPicture", found.what.kind == ui::Target::Kind::picture},
                         {"isEnabled", found.isEnabled && takesPress},
                         {"frame", toJson(screen_.toDisplay(found.frame))}};
  }
  return QJsonDocument(
             QJsonObject{{"items", items},
                         {"frame", toJson(screen_.toDisplay(ui::Screen::main().bounds()))},
                         {"isMoving", ui::FrameClock::shared().isBusy()},
                         {"releases", screen_.releases()},
                         {"hasKeyboard", ui::Screen::main().focus() != nullptr}})
      .toJson(QJsonDocument::Compact);
}

}  // namespace desk
