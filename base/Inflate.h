#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

enum class Packing { zlib, gzip, raw, detect };

/// Unpacked bytes; nullopt when the data is damaged, cut off or would grow beyond the cap. Outside
/// data never makes us allocate more than it can really hold.
std::optional<std::string> inflate(std::string_view packed, size_t cap,
                                   Packing packing = Packing::detect);
std::string deflate(std::string_view bytes, Packing packing = Packing::zlib, int level = -1);

}  // namespace base
