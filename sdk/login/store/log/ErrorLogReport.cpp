#include "sdk/login/store/log/ErrorLogReport.h"

#include <unistd.h>

#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"
#include "sdk/login/store/log/DayLogFile.h"
#include "sdk/login/store/log/UploadLogFile.h"

namespace {

constexpr int kLinesInBatch = 100;
constexpr double kSecondsUntilFlush = 5;
constexpr int kDayFileUnreadable = -544;

const char* tagOf(AuthexLogLevel level) {
  static constexpr const char* kTags[] = {"ERROR", "WARN ", "INFO ", "TRACE"};
  return kTags[static_cast<int>(level) - 1];
}

/// "Class::method" of the compiler's whole signature.
QByteArray functionName(const std::source_location& place) {
  const QByteArray signature(place.function_name());
  const QByteArray head = signature.left(signature.indexOf('('));
  return head.mid(head.lastIndexOf(' ') + 1);
}

QString timeStamp() {
  const QDateTime now = platform::now();
  const QDate date = now.date();
  const QTime time = now.time();
  return QString::asprintf("%.4d-%.2d-%.2d %.2d:%.2d:%.2d.%.3d", date.year(), date.month(),
                           date.day(), time.hour(), time.minute(), time.second(), time.msec());
}

}  // namespace

const std::shared_ptr<ErrorLogReport>& ErrorLogReport::singleton() {
  return base::shared<ErrorLogReport>();
}

ErrorLogReport::ErrorLogReport()
    : worker_("com.authex.log"), file_(std::make_shared<DayLogFile>()) {}

void ErrorLogReport::setLogDelegate(const std::weak_ptr<AuthexLogProtocol_v2>& delegate) {
  const std::lock_guard lock(mutex_);
  delegate_ = delegate;
}

std::shared_ptr<AuthexLogProtocol_v2> ErrorLogReport::logDelegate() const {
  const std::lock_guard lock(mutex_);
  return delegate_.lock();
}

void ErrorLogReport::setUserAccount(const QString& account) {
  const std::lock_guard lock(mutex_);
  userAccount_ = account;
  const auto uin = static_cast<uint32_t>(platform::integerValue(account));
  if (uin != 0) uin_ = uin;
}

void ErrorLogReport::writeLog(AuthexLogLevel level, const std::source_location& place,
                              const QString& msg) {
  const QByteArray function = functionName(place);
  if (const auto delegate = logDelegate()) {
    delegate->log(place.file_name(), function.constData(), static_cast<int>(place.line()), msg);
  }
  const QString head =
      authexFormat("[%@][%lu][%@][%@][%lu]%@",
                   {timeStamp(), ::gettid(), tagOf(level),
                    platform::lastPathComponent(place.file_name()), place.line(), function.data()});

  const std::lock_guard lock(mutex_);
  batch_ += authexFormat("%@[%@] %@\n", {head, userAccount_, msg}).toUtf8();
  if (++linesInBatch_ >= kLinesInBatch) {
    flush();
  } else if (!timer_) {
    timer_ = worker_.after(kSecondsUntilFlush, [weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      const std::lock_guard lock(self->mutex_);
      self->flush();
    });
  }
}

void ErrorLogReport::flush() {
  if (timer_) worker_.cancel(std::exchange(timer_, {}));
  if (batch_.isEmpty()) return;
  linesInBatch_ = 0;
  worker_.async([file = file_, lines = std::exchange(batch_, {})] { file->append(lines); });
}

void ErrorLogReport::syncLog() {
  {
    const std::lock_guard lock(mutex_);
    flush();
  }
  worker_.sync([] {});
}

int ErrorLogReport::uploadLogWithDay(const QString& day) {
  syncLog();
  const QString path = file_->pathOfDay(day);
  std::optional<QByteArray> content;
  worker_.sync([&] { content = platform::files::read(path); });
  if (!content) return kDayFileUnreadable;
  if (content->size() < 3) return 0;

  const QDateTime created = platform::files::created(path);
  UploadLogFile::uploadLogPkg(UploadLogFile::makeLogPkg(
      UploadLogFile::Type::dayFile, *content, uin_, appid_, std::nullopt,
      created.isValid() ? created.toSecsSinceEpoch() : base::clock().wallSeconds()));
  return 0;
}

int ErrorLogReport::uploadLog() {
  return uploadLogWithDay(dayText(base::clock().wallSeconds()));
}

QString ErrorLogReport::dayText(int64_t seconds) {
  const QTimeZone zone = platform::DeviceFacts::current().timeZone;
  const QDate date = QDateTime::fromSecsSinceEpoch(seconds, zone).date();
  return QString::asprintf("%d%02d%02d", date.year(), date.month(), date.day());
}
