#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/ciphers/SigningKey.h"

/// A patch package is a zip archive with a trailer, which zip readers pass over: "ZVPATCH1", the
/// version as 8 big-endian bytes, and an Ed25519 signature of all bytes before it. Any thread.
namespace patch {

constexpr size_t kMaxPackageSize = 16 << 20;

std::string signPackage(std::string archive, int64_t version, const platform::SigningKey& key);
/// nullopt unless the owner of the key has signed exactly these bytes.
std::optional<int64_t> signedVersion(std::string_view package, std::string_view publicKey);

}  // namespace patch
