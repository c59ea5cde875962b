#pragma once

#include "sdk/crash/wire/Packages.h"

/// The bytes of one exchange, from either side: the carried body is compressed and encrypted, and
/// the package travels in the request envelope. Each function gives nullopt, and logs why, when the
/// key is shorter than eight bytes or the data is damaged. Any thread.
namespace tolm {

constexpr size_t kKeyBytes = 8;

std::optional<std::string> encodeRequest(RequestPkg request, std::string_view key, int32_t id);
std::optional<RequestPkg> decodeRequest(std::string_view bytes, std::string_view key);
std::optional<std::string> encodeResponse(ResponsePkg response, std::string_view key);
std::optional<ResponsePkg> decodeResponse(std::string_view bytes, std::string_view key);

}  // namespace tolm
