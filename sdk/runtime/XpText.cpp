#include "sdk/runtime/XpText.h"

#include <iconv.h>

#include <algorithm>

namespace xp {
namespace {

char fold(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

/// The whole text in another character set; none when part of it is malformed.
std::optional<std::string> convert(const char* to, const char* from, std::string_view text,
                                   size_t most) {
  if (text.empty()) return std::nullopt;
  const iconv_t converter = iconv_open(to, from);
  if (converter == iconv_t(-1)) return std::nullopt;
  std::string result(most, '\0');
  char* input = const_cast<char*>(text.data());
  char* output = result.data();
  size_t inputLeft = text.size(), outputLeft = result.size();
  const bool whole = iconv(converter, &input, &inputLeft, &output, &outputLeft) != size_t(-1);
  iconv_close(converter);
  if (!whole) return std::nullopt;
  result.resize(result.size() - outputLeft);
  return result;
}

std::string_view bytesOf(std::u16string_view text) {
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

}  // namespace

int find(std::string_view text, std::string_view needle, size_t from, bool ignoreCase) {
  if (from >= text.size() || needle.empty()) return -1;
  if (!ignoreCase) {
    const size_t place = text.find(needle, from);
    return place == std::string_view::npos ? -1 : static_cast<int>(place);
  }
  const auto place =
      std::search(text.begin() + static_cast<ptrdiff_t>(from), text.end(), needle.begin(),
                  needle.end(), [](char a, char b) { return fold(a) == fold(b); });
  return place == text.end() ? -1 : static_cast<int>(place - text.begin());
}

int reversefind(std::string_view text, std::string_view needle, size_t fromEnd, bool ignoreCase) {
  if (needle.empty() || fromEnd > text.size()) return -1;
  const std::string_view front = text.substr(0, text.size() - fromEnd);
  const auto place =
      std::find_end(front.begin(), front.end(), needle.begin(), needle.end(),
                    [&](char a, char b) { return ignoreCase ? fold(a) == fold(b) : a == b; });
  return place == front.end() ? -1 : static_cast<int>(place - front.begin());
}

std::string substr(std::string_view text, size_t position, uint32_t count) {
  if (position > text.size()) return {};
  const std::string_view rest = text.substr(position);
  if (count == 0 || count == kRest) return std::string(rest);
  return count > rest.size() ? std::string() : std::string(rest.substr(0, count));
}

std::optional<std::u16string> utf16(std::string_view utf8) {
  const auto bytes = convert("UTF-16LE", "UTF-8", utf8, utf8.size() * 2 + 2);
  if (!bytes) return std::nullopt;
  std::u16string text(bytes->size() / sizeof(char16_t), u'\0');
  std::copy(bytes->begin(), bytes->end(), reinterpret_cast<char*>(text.data()));
  return text;
}

std::optional<std::string> utf8(std::u16string_view utf16) {
  return convert("UTF-8", "UTF-16LE", bytesOf(utf16), utf16.size() * 3 + 1);
}

std::optional<std::string> gbk(std::string_view utf8) {
  return convert("GBK", "UTF-8", utf8, utf8.size() * 2 + 1);
}

std::optional<std::string> fromGbk(std::string_view gbk) {
  return convert("UTF-8", "GBK", gbk, gbk.size() * 3 + 1);
}

}  // namespace xp
