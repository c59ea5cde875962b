#include "platform/foundation/files/Folders.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <mutex>

#include "base/Process.h"
#include "platform/foundation/records/Settable.h"

namespace platform {
namespace {

struct OwnPhotos {
  QString path;
};

class Root {
 public:
  QString path() {
    std::lock_guard lock(mutex_);
    if (path_.isNull()) use(defaultPath());
    return path_;
  }
  void setPath(const QString& path) {
    std::lock_guard lock(mutex_);
    use(path);
  }

 private:
  static QString defaultPath() {
    const QString given = qEnvironmentVariable("ZELVAR_PHONE");
    if (!given.isEmpty()) return given;
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/zelvar/phone";
  }

  void use(const QString& path) {
    const QDir folder(path);
    path_ = folder.absolutePath();
    for (const char* name : {"home/Documents", "home/Library/Caches", "home/tmp", "photos"}) {
      folder.mkpath(name);
    }
    // Notes and the addresses of photos lie here, also in files of libraries that ask nobody.
    QFile::setPermissions(path_, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }

  std::mutex mutex_;
  QString path_;
};

}  // namespace

QString rootFolder() {
  return base::shared<Root>()->path();
}
void setRootFolder(const QString& path) {
  base::shared<Root>()->setPath(path);
}
QString documentsFolder() {
  return rootFolder() + "/home/Documents";
}
QString libraryFolder() {
  return rootFolder() + "/home/Library";
}
QString cachesFolder() {
  return rootFolder() + "/home/Library/Caches";
}
QString temporaryFolder() {
  return rootFolder() + "/home/tmp/";
}
QString photosFolder() {
  const QString own = base::shared<Settable<OwnPhotos>>()->get().path;
  return own.isNull() ? rootFolder() + "/photos" : own;
}

void setPhotosFolder(const QString& path) {
  base::shared<Settable<OwnPhotos>>()->set({QDir(path).absolutePath()});
}

QString movedHome(const QString& storedPath) {
  // The user's own folders may have such names, too.
  if (storedPath.startsWith(photosFolder() + '/')) return storedPath;
  const qsizetype at = storedPath.lastIndexOf(QLatin1String("/home/Documents"));
  return at < 0 ? storedPath : rootFolder() + storedPath.mid(at);
}

}  // namespace platform
