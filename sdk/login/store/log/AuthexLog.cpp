#include "sdk/login/store/log/AuthexLog.h"

#include "sdk/login/store/log/ErrorLogReport.h"

namespace {

/// `flags` is what stands between the percent sign and the conversion.
QString formatted(const AuthexLogValue& value, std::string_view flags, char conversion) {
  if (const auto* text = std::get_if<QString>(&value.value)) {
    return text->isNull() ? QStringLiteral("(null)") : *text;
  }
  std::string pattern = "%";
  for (const char flag : flags) {
    if (flag != 'l' && flag != 'h' && flag != 'z') pattern += flag;
  }
  pattern += "ll";
  pattern += std::string_view("uxX").find(conversion) == std::string_view::npos ? 'd' : conversion;
  return QString::asprintf(pattern.c_str(), static_cast<long long>(std::get<int64_t>(value.value)));
}

QString textOf(std::string_view utf8) {
  return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}

}  // namespace

AuthexLogValue::AuthexLogValue(const QByteArray& bytes)
    : value(QStringLiteral("<%1 bytes>").arg(bytes.size())) {}

QString authexFormat(std::string_view pattern, std::initializer_list<AuthexLogValue> values) {
  QString text;
  for (const AuthexLogValue& value : values) {
    const size_t begin = pattern.find('%');
    if (begin == std::string_view::npos) break;
    const size_t end = pattern.find_first_not_of("#0123456789.-+lhz", begin + 1);
    if (end == std::string_view::npos) break;
    text += textOf(pattern.substr(0, begin));
    text += formatted(value, pattern.substr(begin + 1, end - begin - 1), pattern[end]);
    pattern.remove_prefix(end + 1);
  }
  return text + textOf(pattern);
}

void authexLog(AuthexLogLevel level, const AuthexLogPattern& pattern,
               std::initializer_list<AuthexLogValue> values) {
  const auto& logger = ErrorLogReport::singleton();
  if (!logger->admits(level)) return;
  logger->writeLog(level, pattern.place, authexFormat(pattern.text, values));
}
