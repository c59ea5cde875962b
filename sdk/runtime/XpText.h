#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// What the runtime does with text beyond std::string. Any thread.
namespace xp {

constexpr uint32_t kRest = 0xFFFFFFFF;

/// The place of the first needle at or after the start, else -1. Only ASCII letters ignore case.
int find(std::string_view text, std::string_view needle, size_t from = 0, bool ignoreCase = false);
/// The place of the last needle that ends at least so many bytes before the end, else -1.
int reversefind(std::string_view text, std::string_view needle, size_t fromEnd = 0,
                bool ignoreCase = false);
/// The rest of the text for a count of 0 or kRest; empty when the piece does not lie in the text.
std::string substr(std::string_view text, size_t position, uint32_t count = kRest);

/// Conversions between character sets; nullopt when the text is empty or not in its set.
std::optional<std::u16string> utf16(std::string_view utf8);
std::optional<std::string> utf8(std::u16string_view utf16);
std::optional<std::string> gbk(std::string_view utf8);
std::optional<std::string> fromGbk(std::string_view gbk);

}  // namespace xp
