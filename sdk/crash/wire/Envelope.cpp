#include "sdk/crash/wire/Envelope.h"

#include "base/Inflate.h"
#include "platform/ciphers/Ciphers.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/tagged/UniPacket.h"

namespace tolm {
namespace {

constexpr size_t kMaxBodyBytes = 8 << 20;
const std::string kAttribute = "detail";

std::nullopt_t failure(const std::string& text) {
  logError(text);
  return std::nullopt;
}

template <class Package>
std::optional<std::string> encode(Package package, std::string_view key, int32_t id) {
  key = key.substr(0, kKeyBytes);
  if (!package.sBuffer.empty()) {
    const std::string packed = base::deflate(package.sBuffer, base::Packing::gzip);
    auto sealed = platform::encrypt(platform::Cipher::des, key, packed, {.vector = key});
    if (!sealed) return failure("error encrypt data");
    package.sBuffer = std::move(*sealed);
  }
  try {
    qelgask::UniPacket packet;
    packet.head = {.iRequestId = id, .sServantName = "TolmServer", .sFuncName = "sync"};
    packet.attributes.put(kAttribute, package);
    return packet.encode();
  } catch (const std::exception& problem) {
    return failure(std::string("encode request data occur error: ") + problem.what());
  }
}

template <class Package>
std::optional<Package> decode(std::string_view bytes, std::string_view key) {
  Package package;
  try {
    qelgask::UniPacket packet;
    packet.decode(bytes);
    packet.attributes.get(kAttribute, package);
  } catch (const std::exception& problem) {
    return failure(std::string("decode response data occur error: ") + problem.what());
  }
  if (package.sBuffer.empty()) return package;
  key = key.substr(0, kKeyBytes);
  const auto packed =
      platform::decrypt(platform::Cipher::des, key, package.sBuffer, {.vector = key});
  auto body = packed ? base::inflate(*packed, kMaxBodyBytes) : std::nullopt;
  if (!body) return failure("error decrypt  data");
  package.sBuffer = std::move(*body);
  return package;
}

}  // namespace

std::optional<std::string> encodeRequest(RequestPkg request, std::string_view key, int32_t id) {
  return encode(std::move(request), key, id);
}

std::optional<RequestPkg> decodeRequest(std::string_view bytes, std::string_view key) {
  return decode<RequestPkg>(bytes, key);
}

std::optional<std::string> encodeResponse(ResponsePkg response, std::string_view key) {
  return encode(std::move(response), key, 0);
}

std::optional<ResponsePkg> decodeResponse(std::string_view bytes, std::string_view key) {
  return decode<ResponsePkg>(bytes, key);
}

}  // namespace tolm
