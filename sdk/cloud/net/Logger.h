#pragma once

#include <concepts>
#include <ostream>
#include <string>
#include <string_view>

#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/xpZelvarSDKContext.h"

namespace cloud {

/// Puts one line of the log together and hands it over at std::endl. When nobody wants the level,
/// nothing is formatted.
class Logger {
 public:
  explicit Logger(xpZelvarLogLevel level = xpZelvarLogLevel::debug);

  Logger& operator<<(std::string_view text) {
    if (wanted_) line_.append(text);
    return *this;
  }
  Logger& operator<<(const char* text) { return *this << std::string_view(text); }
  template <std::integral Number>
  Logger& operator<<(Number number) {
    if (wanted_) line_.append(std::to_string(number));
    return *this;
  }
  /// Directory keys stand in hexadecimal.
  Logger& operator<<(const Dirkey& dirkey);
  Logger& operator<<(const FileId& id) { return *this << id.text; }
  /// For std::endl.
  Logger& operator<<(std::ostream& (*)(std::ostream&));

  bool wanted() const { return wanted_; }

 private:
  const std::shared_ptr<xpZelvarSDKContext> context_;
  const xpZelvarLogLevel level_;
  const bool wanted_;
  std::string line_;
};

}  // namespace cloud
