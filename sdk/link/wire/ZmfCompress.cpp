#include "sdk/link/wire/ZmfCompress.h"

#include <zlib.h>

#include <algorithm>

namespace QELXP {
namespace {

bool isZlib(uint32_t flags) {
  return (flags >> 2 & 3) == 2;
}

/// No response comes near it. Without it, one packet of zeros could fill the memory.
constexpr uint64_t kLargestPlain = 64 << 20;

/// The most that zlib can unfold from so many bytes.
uint64_t most(size_t packed) {
  return std::min(uint64_t{packed} * 1032 + 64, kLargestPlain);
}

const Bytef* raw(std::string_view bytes) {
  return reinterpret_cast<const Bytef*>(bytes.data());
}

Bytef* raw(std::string& bytes) {
  return reinterpret_cast<Bytef*>(bytes.data());
}

}  // namespace

int CZmfCompressCli::Compress(uint32_t flags, std::string_view in, std::string& out, size_t room) {
  return flags & kMayCompress ? CZmfCompress::Compress(flags, in, out, room) : kNotAsked;
}

int CZmfCompressCli::UnCompress(uint32_t flags, std::string_view in, std::string& out,
                                uint64_t room) {
  return flags & kIsCompressed ? CZmfCompress::UnCompress(flags, in, out, room) : kNotAsked;
}

int CZmfCompress::Compress(uint32_t flags, std::string_view in, std::string& out, size_t room) {
  if (!isZlib(flags)) return kUnknownMethod;
  std::string packed(std::min<size_t>(compressBound(in.size()), room), '\0');
  uLongf size = packed.size();
  if (::compress(raw(packed), &size, raw(in), in.size()) != Z_OK) return kCompressFailed;
  packed.resize(size);
  out = std::move(packed);
  return 0;
}

int CZmfCompress::UnCompress(uint32_t flags, std::string_view in, std::string& out, uint64_t room) {
  return isZlib(flags) ? UnZip(in, out, room) : kUnknownMethod;
}

int CZmfCompress::UnZip(std::string_view in, std::string& out, uint64_t room) {
  // A peer that names more than its bytes can hold is damaged or lies.
  if (room > most(in.size())) return kUnCompressFailed;
  std::string plain(room, '\0');
  uLongf size = plain.size();
  if (::uncompress(raw(plain), &size, raw(in), in.size()) != Z_OK) return kUnCompressFailed;
  plain.resize(size);
  out = std::move(plain);
  return 0;
}

}  // namespace QELXP
