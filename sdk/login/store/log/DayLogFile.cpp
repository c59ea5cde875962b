#include "sdk/login/store/log/DayLogFile.h"

#include "base/Bytes.h"
#include "base/Inflate.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/store/log/ErrorLogReport.h"
#include "sdk/login/wire/PrivateFolder.h"

namespace {

constexpr int64_t kLargestFile = 0xFFFFF;
constexpr int64_t kSecondsKept = 7 * 86'400;

}  // namespace

DayLogFile::DayLogFile() : folder_(platform::cachesFolder() + "/AuthexCache") {}

void DayLogFile::beginDay() {
  const QString today = pathOfDay(ErrorLogReport::dayText(base::clock().wallSeconds()));
  if (std::exchange(path_, today) != today) removeOldFiles();
}

void DayLogFile::append(const QByteArray& lines) {
  beginDay();  // a window may stay open for weeks
  // The caches may be emptied at any time, so the file is not kept open.
  if (!makePrivateFolder(folder_)) return;
  auto file = platform::files::open(path_, base::FileMode::append);
  if (!file && platform::files::remove(path_)) {
    file = platform::files::open(path_, base::FileMode::append);
  }
  if (!file) return;
  const int64_t before = file->size();
  base::ByteWriter record;
  record.writeCounted<uint32_t>(base::deflate(lines.toStdString()));
  // Half a record would hide all that follow it. The log has nobody to tell that it failed.
  if (!file->write(record.bytes())) (void)file->truncate(before);
  if (file->size() > kLargestFile) (void)file->truncate(0);
  (void)file->sync();
}

QString DayLogFile::pathOfDay(const QString& day) const {
  return folder_ + '/' + platform::files::safeName(day.toUtf8().toBase64());
}

void DayLogFile::removeOldFiles() const {
  const int64_t limit = base::clock().wallSeconds() - kSecondsKept;
  for (const QString& name : platform::files::list(folder_)) {
    const QString path = folder_ + '/' + name;
    QDateTime created = platform::files::created(path);
    if (!created.isValid()) {
      created = QDate::fromString(QByteArray::fromBase64(name.toUtf8()), "yyyyMMdd").endOfDay();
    }
    if (platform::files::isFile(path) && created.isValid() && created.toSecsSinceEpoch() < limit) {
      platform::files::remove(path);
    }
  }
}
