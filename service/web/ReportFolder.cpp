#include "service/web/ReportFolder.h"

#include <QDir>

#include "base/Files.h"
#include "platform/foundation/files/Files.h"

namespace service {

constexpr qsizetype kMaxReports = 500;
constexpr size_t kMaxReportBytes = 1 << 20;

bool ReportFolder::keep(const std::string& id, const std::string& text) {
  const QString name = platform::files::safeName(QString::fromStdString(id) + ".txt");
  std::lock_guard lock(mutex_);
  if (!base::replaceFile(folder_ / name.toStdString(), text.substr(0, kMaxReportBytes),
                         base::Durable::process)) {
    return false;
  }
  QDir folder(QString::fromStdString(folder_));
  const QStringList newestFirst = folder.entryList(QDir::Files | QDir::Hidden, QDir::Time);
  for (const QString& old : newestFirst.mid(kMaxReports)) folder.remove(old);
  return true;
}

}  // namespace service
