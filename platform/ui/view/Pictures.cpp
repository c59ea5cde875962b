#include "platform/ui/view/Pictures.h"

#include <mutex>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/PictureRecipe.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

struct Cache {
  std::mutex mutex;
  QHash<QString, Image> images;
  QStringList unknown;
};

Image cached(const QString& key, const QString& name, std::function<Image(double)> render) {
  Cache& cache = *base::shared<Cache>();
  const double scale = Screen::main().scale();
  {
    const std::lock_guard lock(cache.mutex);
    const auto found = cache.images.constFind(key);
    if (found != cache.images.cend() && (found->isNull() || found->scale() == scale)) return *found;
  }
  const Image image = Image::scalable(name, scale, std::move(render));
  if (!image) base::logError("UI", "no picture is named " + name.toStdString());
  const std::lock_guard lock(cache.mutex);
  if (!image) cache.unknown << name;
  return *cache.images.insert(key, image);
}

QString plainName(QString name) {
  if (name.endsWith(".png")) name.chop(4);
  if (name.endsWith("@2x") || name.endsWith("@3x")) name.chop(3);
  return name;
}

}  // namespace

Image namedPicture(const QString& name) {
  if (name.isEmpty()) return {};
  const QString plain = plainName(name);
  return cached(plain, plain,
                [plain](double scale) { return PictureRecipe::all().value(plain).render(scale); });
}

bool hasPicture(const QString& name) {
  return PictureRecipe::all().contains(plainName(name));
}

QStringList pictureNames() {
  QStringList names = PictureRecipe::all().keys();
  names.sort();
  return names;
}

QStringList takeUnknownPictures() {
  Cache& cache = *base::shared<Cache>();
  const std::lock_guard lock(cache.mutex);
  return std::exchange(cache.unknown, {});
}

Image icon(const QString& name, double size, const QColor& color, double stroke) {
  const QString key = QString("%1|%2|%3|%4").arg(name).arg(size).arg(color.rgba()).arg(stroke);
  return cached(key, name, [=](double scale) {
    bool exists = false;
    const Image image =
        drawImage({size, size}, scale, false, [&](QPainter& painter, const QRectF& rect) {
          exists = drawIcon(painter, rect, name, color, stroke);
        });
    return exists ? image : Image();
  });
}

}  // namespace ui
