#include "app/shared/images/testing/PictureServer.h"

#include <QPainter>
#include <cmath>

#include "platform/ui/view/Drawing.h"

namespace {

constexpr int kSide = 320;
constexpr int kFields = 4;  // of four bits each, in two rows

QRect field(int index, int side) {
  return {index % 2 * side / 2, index / 2 * side / 2, side / 2, side / 2};
}

}  // namespace

PictureServer::PictureServer(Draw draw)
    : draw_(std::move(draw)), server_([this](const base::HttpRequest& request, base::Connection&) {
        return answer(request);
      }) {}

PictureServer::Kind PictureServer::kindOf(int number) {
  if (number % 23 == 11) return Kind::missing;
  if (number % 29 == 17) return Kind::damaged;
  return number % 13 == 5 ? Kind::slow : Kind::good;
}

QString PictureServer::url(int number) const {
  return QString::fromStdString(server_.url("/picture/" + std::to_string(number)));
}

std::optional<base::HttpResponse> PictureServer::answer(const base::HttpRequest& request) {
  ++requests_;
  const std::string path = request.path();
  const int number = std::atoi(path.substr(path.rfind('/') + 1).c_str());
  const Kind kind = kindOf(number);
  if (kind == Kind::missing) return base::HttpResponse{404, {}, "not here"};
  if (kind == Kind::slow) closing_.wait(base::Millis(150));
  const std::string file = draw_(number).toStdString();
  const bool whole = kind != Kind::damaged;
  return base::HttpResponse{
      200, {}, whole ? file : "\xff\xd8 torn " + file.substr(file.size() / 2)};
}

QByteArray PictureServer::numbered(int number) {
  QImage image(kSide, kSide, QImage::Format_RGB32);
  QPainter painter(&image);
  for (int i = 0; i < kFields; ++i) {
    const int level = (number >> (4 * i) & 15) * 17;
    painter.fillRect(field(i, kSide), QColor(level, level, level));
  }
  painter.end();
  return ui::jpegFile(ui::Image(image), 0.9);
}

std::optional<int> PictureServer::numberIn(const QImage& image) {
  int number = 0;
  for (int i = 0; i < kFields; ++i) {
    const QPoint middle = field(i, image.width()).center();
    if (!image.valid(middle)) return {};
    const QColor color = image.pixelColor(middle);
    const int level = static_cast<int>(std::lround(color.green() / 17.0));
    if (std::abs(color.green() - level * 17) > 4) return {};  // half-way between two pictures
    number |= level << (4 * i);
  }
  return number;
}
