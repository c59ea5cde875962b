#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Small helpers that the whole link shares. Any thread.
namespace Util {

/// A decimal number at the start of the text, after blanks and a sign; 0 when there is none.
int64_t str2Int(const std::string& text);

/// Dotted text of an address; the first octet is the top byte.
std::string Int2ip(int32_t address);
int32_t ip2Int(const std::string& text);

/// As web forms do it: a blank becomes "+".
std::string UrlEncode(std::string_view text);

}  // namespace Util

/// Host and port (80 when there is none) between the double slash and the next slash. False, and
/// both stay as they were, when the URL names neither.
bool ParseUrl(std::string_view url, std::string& host, uint16_t& port);

/// Short fingerprint of bytes, known to the server as well.
uint32_t SuperFastHash(std::string_view bytes);
