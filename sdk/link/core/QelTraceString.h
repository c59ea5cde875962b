#pragma once

#include <string>

/// What happened to one thing, item after item, for logs that a person reads. One owner at a time.
class QelTraceString {
 public:
  void reset() { text_.clear(); }
  void traceStr(const std::string& item) { text_ += item + "|"; }
  void traceStrCRLF(const std::string& item) { text_ += item + "|\n"; }
  void traceFront(const std::string& item) { text_ = item + "|" + text_; }
  [[gnu::format(printf, 2, 3)]] void traceFormat(const char* pattern, ...);
  /// With the seconds since 1970 behind it.
  [[gnu::format(printf, 2, 3)]] void traceFormatWithTime(const char* pattern, ...);

  const std::string& text() const { return text_; }

 private:
  std::string text_;
};
