#include "platform/desk/StatusBar.h"

#include <algorithm>

#include "platform/events/Application.h"
#include "platform/foundation/text/Dates.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

namespace desk {
namespace {

using platform::DeviceFacts;
using platform::NetworkFacts;

constexpr double kStripMargin = 7;
constexpr double kGap = 4;
constexpr QSizeF kSign(15, 10);
constexpr QSizeF kBattery(22, 10);
constexpr double kPartWidth = 72;
constexpr double kLowBattery = 0.2;
/// A colour is dark when its darkest part is: titles are white on both blues of the app, but black
/// on white that lies in the shade of a sheet.
constexpr int kDark = 110;

QColor readableOn(const QImage& screen, const QRectF& part, double scale) {
  constexpr int kSamples = 12;
  int sum = 0;
  for (int i = 0; i < kSamples; ++i) {
    const QPointF at(part.left() + part.width() * (i + 0.5) / kSamples,
                     part.top() + part.height() * (i % 3 + 0.5) / 3);
    const QRgb color = screen.pixel((at * scale).toPoint());
    sum += std::min({qRed(color), qGreen(color), qBlue(color)});
  }
  return sum / kSamples < kDark ? Qt::white : Qt::black;
}

void drawWifi(QPainter& painter, const QRectF& rect) {
  const QPointF foot(rect.center().x(), rect.bottom() - 1);
  for (const double radius : {8.5, 5.25, 2.0}) {
    const QRectF circle(foot - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
    painter.drawArc(circle, 45 * 16, 90 * 16);
  }
}

void drawSignalBars(QPainter& painter, const QRectF& rect, const QColor& color) {
  constexpr int kBars = 4;
  for (int i = 0; i < kBars; ++i) {
    const double height = rect.height() * (i + 1) / kBars;
    ui::fillRounded(painter, {rect.left() + i * 4.0, rect.bottom() - height, 3, height}, 0.5,
                    color);
  }
}

void drawNetwork(QPainter& painter, const QRectF& part, const QColor& color) {
  const NetworkFacts facts = NetworkFacts::current();
  if (facts.status == NetworkFacts::none) {
    return painter.drawText(part, Qt::AlignLeft | Qt::AlignVCenter, "无网络");
  }
  const QRectF sign({part.left(), part.center().y() - kSign.height() / 2}, kSign);
  if (facts.status == NetworkFacts::wifi) return drawWifi(painter, sign);
  if (const int generation = NetworkFacts::generationOf(facts.radio); generation > 0) {
    painter.drawText(part.adjusted(kSign.width() + kGap, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                     QString("%1G").arg(generation));
  }
  drawSignalBars(painter, sign, color);
}

void drawBattery(QPainter& painter, const QRectF& part, const QColor& color) {
  const DeviceFacts facts = DeviceFacts::current();
  const double level = std::clamp(facts.batteryLevel, 0.0, 1.0);
  const bool isCharging = facts.battery == DeviceFacts::Battery::charging;
  const QRectF shell(
      {part.right() - kBattery.width() - 2, part.center().y() - kBattery.height() / 2}, kBattery);
  painter.drawText(part.adjusted(0, 0, -kBattery.width() - 2 - kGap, 0),
                   Qt::AlignRight | Qt::AlignVCenter, QString("%1%").arg(qRound(level * 100)));
  painter.setPen(color);
  painter.drawRoundedRect(shell.adjusted(0.5, 0.5, -0.5, -0.5), 2.5, 2.5);
  ui::fillRounded(painter, {shell.right() + 0.5, shell.center().y() - 2, 1.5, 4}, 0.5, color);
  QRectF charge = shell.adjusted(2, 2, -2, -2);
  charge.setWidth(charge.width() * level);
  const QColor fill = isCharging             ? ui::Theme::positive
                      : level <= kLowBattery ? ui::Theme::destructive
                                             : color;
  ui::fillRounded(painter, charge, 1, fill);
}

void drawTime(QPainter& painter, const QRectF& part, const QColor&) {
  painter.drawText(part, Qt::AlignCenter, platform::now().toString("HH:mm"));
}

}  // namespace

StatusBar::StatusBar(std::function<void()> changed) : changed_(std::move(changed)) {
  for (const QString& fact : {platform::kNetworkFactsChanged, platform::kDeviceFactsChanged}) {
    observer_.observe(fact, [this](const auto&) { changed_(); });
  }
  showNextMinute();
}

void StatusBar::showNextMinute() {
  minute_.once(60 - platform::now().time().second(), [this] {
    changed_();
    showNextMinute();
  });
}

void StatusBar::paint(QPainter& painter, const QRectF& strip, const QImage& screen,
                      double scale) const {
  const double middle = strip.center().x() - kPartWidth / 2;
  const double right = strip.right() - kStripMargin - kPartWidth;
  const std::tuple<double, void (*)(QPainter&, const QRectF&, const QColor&)> parts[] = {
      {strip.left() + kStripMargin, drawNetwork}, {middle, drawTime}, {right, drawBattery}};
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setFont(ui::mediumFont(12));
  for (const auto& [left, draw] : parts) {
    const QRectF part(left, strip.top(), kPartWidth, strip.height());
    const QColor color = readableOn(screen, part, scale);
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap));
    painter.setBrush(Qt::NoBrush);
    draw(painter, part, color);
  }
  painter.restore();
}

}  // namespace desk
