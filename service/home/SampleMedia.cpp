#include "service/home/SampleMedia.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <numbers>
#include <random>

#include "base/Bytes.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr double kPi = std::numbers::pi;

/// Not base::random(): the same number must give the same picture on every machine.
class Dice {
 public:
  explicit Dice(uint64_t seed) : engine_(seed) {}
  double operator()(double from, double to) {
    return from + (to - from) * static_cast<double>(engine_() >> 11) / 0x1p53;
  }

 private:
  std::mt19937_64 engine_;
};

QPainterPath hills(Dice& dice, const QRectF& area, double height) {
  const double phase = dice(0, 6);
  const double waves = dice(1.5, 4);
  QPainterPath path(area.bottomLeft());
  for (int step = 0; step <= 60; ++step) {
    const double x = step / 60.0;
    const double swell = std::sin(phase + x * waves * kPi) + 0.35 * std::sin(phase + x * 17);
    path.lineTo(area.left() + x * area.width(),
                area.bottom() - area.height() * height * (1 + 0.25 * swell));
  }
  path.lineTo(area.bottomRight());
  path.closeSubpath();
  return path;
}

}  // namespace

std::string samplePicture(uint64_t number, SampleSize size) {
  Dice dice(number);
  const double hour = dice(0, 1);
  const double hue = dice(0, 0.14) + (hour < 0.3 ? 0.03 : 0.52);
  QImage image(size.width, size.height, QImage::Format_RGB32);
  const QRectF area = image.rect();
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);

  QLinearGradient sky(area.topLeft(), area.bottomLeft());
  sky.setColorAt(0, QColor::fromHsvF(std::fmod(hue + 0.05, 1.0), 0.65, 0.55 + 0.4 * hour));
  sky.setColorAt(0.7, QColor::fromHsvF(std::fmod(hue + 0.9, 1.0), 0.25, 0.97));
  painter.fillRect(area, sky);
  const double radius = area.width() * dice(0.03, 0.07);
  painter.setBrush(QColor(255, 250, 225, 235));
  painter.drawEllipse(QPointF(area.width() * dice(0.15, 0.85), area.height() * dice(0.15, 0.5)),
                      radius, radius);
  for (int layer = 0; layer < 4; ++layer) {
    const double near = layer / 3.0;
    painter.setBrush(QColor::fromHsvF(std::fmod(hue + 0.8 + 0.07 * near, 1.0), 0.3 + 0.35 * near,
                                      0.8 - 0.5 * near));
    painter.drawPath(hills(dice, area, 0.5 - 0.12 * layer));
  }
  painter.end();

  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  image.save(&buffer, "JPG", 82);
  return bytes.toStdString();
}

std::string sampleSong(uint64_t number, int seconds) {
  constexpr int rate = 22'050;
  constexpr double scale[] = {0, 2, 4, 7, 9, 12, 14};
  Dice dice(number);
  base::ByteWriter sound(base::ByteOrder::little);
  const int notes = seconds * 3;
  for (int note = 0; note < notes; ++note) {
    const double pitch = 220 * std::exp2(scale[static_cast<int>(dice(0, 7))] / 12);
    for (int at = 0; at < rate / 3; ++at) {
      const double time = static_cast<double>(at) / rate;
      const double tone = std::sin(2 * kPi * pitch * time) + 0.4 * std::sin(4 * kPi * pitch * time);
      sound.write<int16_t>(static_cast<int16_t>(9000 * tone * std::exp(-5 * time)));
    }
  }
  const auto size = static_cast<uint32_t>(sound.size());
  return base::ByteWriter(base::ByteOrder::little)
      .write("RIFF")
      .write<uint32_t>(size + 36)
      .write("WAVEfmt ")
      .write<uint32_t>(16)
      .write<uint16_t>(1)  // plain samples
      .write<uint16_t>(1)  // one channel
      .write<uint32_t>(rate)
      .write<uint32_t>(rate * 2)
      .write<uint16_t>(2)
      .write<uint16_t>(16)
      .write("data")
      .write<uint32_t>(size)
      .write(sound.bytes())
      .bytes();
}

std::string samplePdf(const std::string& text) {
  const std::string page = "BT /F1 24 Tf 72 720 Td (" + text + ") Tj ET";
  const std::string objects[] = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R "
      "/Resources << /Font << /F1 5 0 R >> >> >>",
      "<< /Length " + std::to_string(page.size()) + " >>\nstream\n" + page + "\nendstream",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
  };
  std::string pdf = "%PDF-1.4\n";
  std::string places = "0000000000 65535 f \n";
  int number = 0;
  for (const std::string& object : objects) {
    places += base::format("%010zu 00000 n \n", pdf.size());
    pdf += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
  }
  const size_t table = pdf.size();
  return pdf + "xref\n0 6\n" + places + "trailer\n<< /Size 6 /Root 1 0 R >>\nstartxref\n" +
         std::to_string(table) + "\n%%EOF\n";
}

}  // namespace service
