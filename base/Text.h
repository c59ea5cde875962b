#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

/// Plain text forms of bytes and small helpers on UTF-8 text. Any thread.

std::string toHex(std::string_view bytes);
std::string toUpperHex(std::string_view bytes);
/// nullopt for an odd length or an invalid digit.
std::optional<std::string> fromHex(std::string_view text);

std::string toBase64(std::string_view bytes);
/// Line ends and blanks are skipped; anything else out of place gives nullopt.
std::optional<std::string> fromBase64(std::string_view text);

/// Escapes every byte but ASCII letters, digits, "-._~" and those given.
std::string percentEncode(std::string_view text, std::string_view alsoSafe = "");
/// nullopt when a percent sign lacks its two digits.
std::optional<std::string> percentDecode(std::string_view text);

std::vector<std::string_view> split(std::string_view text, char separator);
std::string_view trim(std::string_view text);
/// ASCII only, whatever the locale.
std::string toLower(std::string_view text);
bool equalIgnoringCase(std::string_view a, std::string_view b);

/// The whole text as a number of the type, else nullopt: toNumber<int64_t>("42").
template <class T>
std::optional<T> toNumber(std::string_view text);

bool isUtf8(std::string_view bytes);

}  // namespace base
