#include "tests/tour/Person.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>
#include <stdexcept>

#include "base/Wait.h"

namespace tour {
namespace {

using namespace std::chrono_literals;

constexpr auto kPatience = 90s;
constexpr int kAnswerMs = 60'000;
constexpr auto kFrame = 50ms;

QRectF frameIn(const QJsonObject& object) {
  const QJsonArray sides = object["frame"].toArray();
  return {sides[0].toDouble(), sides[1].toDouble(), sides[2].toDouble(), sides[3].toDouble()};
}

}  // namespace

const Person::Item* Person::View::find(const ui::Target& target) const {
  int skipped = 0;
  for (const Item& item : items) {
    if (target.matches(item.what) && skipped++ == target.index) return &item;
  }
  return nullptr;
}

Person::Person(Display& display, QString socket, QString pictures)
    : display_(display), socket_(std::move(socket)), pictures_(std::move(pictures)) {
  QDir(pictures_).removeRecursively();
  QDir().mkpath(pictures_);
}

Person::View Person::look() const {
  QLocalSocket connection;
  connection.connectToServer(socket_, QIODevice::ReadOnly);
  if (!connection.waitForConnected()) return {};
  // A program that is busy answers late; one that ends closes the connection.
  if (connection.state() == QLocalSocket::ConnectedState) connection.waitForDisconnected(kAnswerMs);
  const QJsonObject answer = QJsonDocument::fromJson(connection.readAll()).object();
  if (answer.isEmpty()) return {};
  View view;
  for (const QJsonValue& each : answer["items"].toArray()) {
    const QJsonObject item = each.toObject();
    const auto kind =
        item["isPicture"].toBool() ? ui::Target::Kind::picture : ui::Target::Kind::text;
    view.items.push_back(
        {{item["what"].toString(), kind}, item["isEnabled"].toBool(), frameIn(item)});
  }
  view.frame = frameIn(answer);
  view.isMoving = answer["isMoving"].toBool();
  view.hasKeyboard = answer["hasKeyboard"].toBool();
  view.releases = answer["releases"].toInt();
  return view;
}

Person::View Person::lookUntil(const std::function<bool(const View&)>& condition,
                               const QString& hope) {
  View view;
  const auto holds = [&] {
    view = look();
    return condition(view);
  };
  if (base::wait(holds, kPatience)) return view;
  QString report = hope + ". On the screen:";
  for (const Item& item : view.items) report += "\n  " + item.what.value;
  display_.picture(view.frame).save(pictures_ + "/failed.png");
  throw std::runtime_error(report.toStdString());
}

void Person::waitFor(const ui::Target& target) {
  lookUntil([&](const View& view) { return view.find(target); }, target.value + " did not appear");
}
void Person::waitUntilGone(const ui::Target& target) {
  lookUntil([&](const View& view) { return !view.items.empty() && !view.find(target); },
            target.value + " did not go");
}
QString Person::read(const ui::Target& target) {
  const View view = lookUntil([&](const View& each) { return each.find(target); },
                              target.value + " did not appear");
  return view.find(target)->what.value;
}

void Person::tap(const ui::Target& target) {
  tap(target, [](const QRectF& frame, const QRectF&) { return frame.center(); });
}
void Person::tapEndOfRow(const ui::Target& target) {
  tap(target, [](const QRectF& frame, const QRectF& screen) {
    return QPointF(screen.right() - screen.width() * 0.1, frame.center().y());
  });
}

void Person::tap(const ui::Target& target,
                 const std::function<QPointF(QRectF target, QRectF screen)>& at) {
  const auto canBeTapped = [&](const View& view) {
    const Item* const item = view.find(target);
    return item && item->isEnabled && !view.isMoving;
  };
  const View view = lookUntil(canBeTapped, target.value + " could not be tapped");
  display_.moveMouse(at(view.find(target)->frame, view.frame));
  display_.click();
  waitForReleases(view.releases + 1);
}

void Person::scrollDown() {
  constexpr int kSteps = 20;
  const View view = lookUntil([](const View& each) { return !each.isMoving; }, "nothing rests");
  display_.moveMouse(view.frame.center());
  display_.turnWheelDown(kSteps);
}

void Person::waitForReleases(int number) {
  lookUntil([=](const View& view) { return view.releases >= number; },
            "the program takes no input");
}

void Person::type(const QString& text) {
  const View view =
      lookUntil([](const View& each) { return each.hasKeyboard; }, "no field took the keyboard");
  waitForReleases(view.releases + display_.type(text));
}

void Person::waitUntil(const std::function<bool(const QImage&)>& condition, const QString& hope) {
  lookUntil(
      [&](const View& view) { return !view.isMoving && condition(display_.picture(view.frame)); },
      hope);
}

void Person::savePicture(const QString& name) {
  const QRectF frame =
      lookUntil([](const View& view) { return !view.isMoving; }, "the screen did not come to rest")
          .frame;
  // What was typed last is painted a moment later. A spinner or a video never rests.
  QImage picture = display_.picture(frame);
  for (int tries = 0; tries < 5; ++tries) {
    base::pause(kFrame);
    const QImage before = std::exchange(picture, display_.picture(frame));
    if (picture == before) break;
  }
  const QString number = QString("%1").arg(++pictureCount_, 2, 10, QChar('0'));
  picture.save(pictures_ + '/' + number + '-' + name + ".png");
}

}  // namespace tour
