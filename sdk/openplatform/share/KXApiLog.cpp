#include "sdk/openplatform/share/KXApiLog.h"

#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"

namespace files = platform::files;

namespace {

constexpr int64_t kLargestLog = 1 << 20;
constexpr int64_t kKeptBytes = kLargestLog / 2;

class LogFile {
 public:
  /// A line that the disk refuses is lost; the next one opens the file again.
  void append(const QString& line) {
    const QString text = (file_ ? QString() : open()) + line;
    if (file_ && !file_->write(text.toStdString())) file_.reset();
  }

 private:
  /// Gives the header of this run.
  QString open() {
    const QString path = platform::documentsFolder() + "/KXApi.log";
    if (files::size(path) > kLargestLog) {
      files::replace(path, files::read(path).value_or("").right(kKeptBytes));
    }
    file_ = files::open(path, base::FileMode::append);
    return QString("\n\n\n\n\n********** BEGIN LOG ON %1 **********\n")
        .arg(platform::now().toString("yyyy-MM-dd HH:mm:ss"));
  }

  std::optional<base::File> file_;
};

}  // namespace

void KXApiLog(const QString& message, std::source_location place) {
  platform::logWarning("KXAPI", message, place);
  base::shared<LogFile>()->append(QString("%1-KXAPI- %2:%3 %4\n")
                                      .arg(platform::now().toString("yyyy-MM-dd:HH:mm:ss:zzz"),
                                           platform::lastPathComponent(place.file_name()),
                                           QString::number(place.line()), message));
}
