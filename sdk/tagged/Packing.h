#pragma once

#include <optional>

#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

/// A struct as a whole message or file: its fields, with no head before them.
namespace qelkel {

template <Struct Package>
std::string pack(const Package& package) {
  DromOutputStream stream;
  stream.writeFields(package);
  return std::move(stream).bytes();
}

/// nullopt when the bytes are damaged.
template <Struct Package>
std::optional<Package> unpack(std::string_view bytes) {
  try {
    Package package;
    DromInputStream(bytes).readFields(package);
    return package;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace qelkel
