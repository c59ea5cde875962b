#include "platform/foundation/text/Dates.h"

#include <unicode/smpdtfmt.h>

#include <map>
#include <tuple>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"

namespace platform {
namespace {

/// Shares the characters; the text has to live as long.
icu::UnicodeString toIcu(const QString& text) {
  return icu::UnicodeString(false, reinterpret_cast<const char16_t*>(text.utf16()),
                            static_cast<int32_t>(text.size()));
}

struct Formats {
  std::mutex mutex;
  std::map<std::tuple<QString, QString, QString>, std::shared_ptr<const DateFormat>> all;
};

}  // namespace

struct DateFormat::Formatter {
  std::unique_ptr<icu::SimpleDateFormat> icu;
};

QDateTime now() {
  return QDateTime::fromMSecsSinceEpoch(base::clock().wallMs(), DeviceFacts::current().timeZone);
}

DateFormat::DateFormat(std::unique_ptr<Formatter> formatter) : formatter_(std::move(formatter)) {}
DateFormat::~DateFormat() = default;

std::shared_ptr<const DateFormat> DateFormat::of(const QString& pattern, const QString& zone,
                                                 const QString& locale) {
  const QString place =
      zone.isEmpty() ? QString::fromLatin1(DeviceFacts::current().timeZone.id()) : zone;
  const auto formats = base::shared<Formats>();
  std::lock_guard lock(formats->mutex);
  std::shared_ptr<const DateFormat>& format = formats->all[{pattern, place, locale}];
  if (format) return format;

  UErrorCode status = U_ZERO_ERROR;
  auto formatter = std::make_unique<Formatter>();
  formatter->icu = std::make_unique<icu::SimpleDateFormat>(
      toIcu(pattern), icu::Locale(locale.toLatin1().constData()), status);
  if (U_FAILURE(status)) {
    base::logError("Dates", "broken pattern: " + pattern.toStdString());
    formatter->icu.reset();
  } else {
    formatter->icu->adoptTimeZone(icu::TimeZone::createTimeZone(toIcu(place)));
    formatter->icu->setLenient(false);
  }
  format.reset(new DateFormat(std::move(formatter)));
  return format;
}

QString DateFormat::text(const QDateTime& date) const {
  if (!date.isValid() || !formatter_->icu) return {};
  icu::UnicodeString text;
  std::lock_guard lock(mutex_);
  formatter_->icu->format(static_cast<UDate>(date.toMSecsSinceEpoch()), text);
  return QString(reinterpret_cast<const QChar*>(text.getBuffer()), text.length());
}

QDateTime DateFormat::date(const QString& text) const {
  if (text.isEmpty() || !formatter_->icu) return {};
  icu::ParsePosition place;
  std::lock_guard lock(mutex_);
  const UDate date = formatter_->icu->parse(toIcu(text), place);
  if (place.getIndex() != text.size()) return {};
  return QDateTime::fromMSecsSinceEpoch(static_cast<qint64>(date), Qt::UTC);
}

}  // namespace platform
