#pragma once

#include <QByteArray>
#include <QString>
#include <concepts>
#include <initializer_list>
#include <source_location>
#include <string_view>
#include <type_traits>
#include <variant>

/// How the login SDK logs, from any thread:
///
///   authexInfo("set sigType=0x%x time=%u for %@", type, seconds, account);
///
/// Patterns are those of printf, with %@ for any value; widths of arguments do not matter. Bytes
/// always print as their length, so that no ticket or key can reach a log by mistake.

enum class AuthexLogLevel { error = 1, warn = 2, info = 3, trace = 4 };

struct AuthexLogPattern {
  AuthexLogPattern(const char* text, std::source_location place = std::source_location::current())
      : text(text), place(place) {}
  const char* text;
  std::source_location place;
};

struct AuthexLogValue {
  template <class T>
  requires std::integral<T> || std::is_enum_v<T> AuthexLogValue(T number)
      : value(static_cast<int64_t>(number)) {}
  AuthexLogValue(const QString& text) : value(text) {}
  AuthexLogValue(const char* text) : value(QString::fromUtf8(text)) {}
  AuthexLogValue(const QByteArray& bytes);

  std::variant<int64_t, QString> value;
};

QString authexFormat(std::string_view pattern, std::initializer_list<AuthexLogValue> values);
void authexLog(AuthexLogLevel level, const AuthexLogPattern& pattern,
               std::initializer_list<AuthexLogValue> values = {});

void authexError(const AuthexLogPattern& pattern, const auto&... values) {
  authexLog(AuthexLogLevel::error, pattern, {AuthexLogValue(values)...});
}
void authexWarn(const AuthexLogPattern& pattern, const auto&... values) {
  authexLog(AuthexLogLevel::warn, pattern, {AuthexLogValue(values)...});
}
void authexInfo(const AuthexLogPattern& pattern, const auto&... values) {
  authexLog(AuthexLogLevel::info, pattern, {AuthexLogValue(values)...});
}
void authexTrace(const AuthexLogPattern& pattern, const auto&... values) {
  authexLog(AuthexLogLevel::trace, pattern, {AuthexLogValue(values)...});
}
