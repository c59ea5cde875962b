#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace runtime {

/// The head of a response as it came, with look-ups.
class HttpResponseHead {
 public:
  HttpResponseHead() = default;
  explicit HttpResponseHead(std::string text) : text_(std::move(text)) {}

  const std::string& text() const { return text_; }
  void add(std::string_view trailer) { text_ += trailer; }

  /// nullopt when the first line is not that of an HTTP response.
  std::optional<uint32_t> status() const;
  /// The value of the first header of the name, whatever its letter case; nullopt when it is
  /// missing or empty.
  std::optional<std::string> find(std::string_view name) const;
  /// 0 when missing; nullopt when it is no number.
  std::optional<uint64_t> length() const;
  bool isChunked() const;
  bool announcesTrailer() const;

  struct Range {
    uint64_t start = 0;
    uint64_t total = 0;  // 0 when unknown
  };
  /// What part of the whole the body is.
  std::optional<Range> range() const;

  /// The head for the log: secrets are told by their length alone.
  std::string forLog() const;

 private:
  std::string text_;
};

}  // namespace runtime
