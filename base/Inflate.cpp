#include "base/Inflate.h"

#include <zlib.h>

#include <algorithm>

namespace base {
namespace {

int windowBits(Packing packing) {
  switch (packing) {
    case Packing::zlib:
      return MAX_WBITS;
    case Packing::gzip:
      return MAX_WBITS + 16;
    case Packing::raw:
      return -MAX_WBITS;
    case Packing::detect:
      return MAX_WBITS + 32;
  }
  return MAX_WBITS;
}

Bytef* data(std::string_view bytes) {
  return reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
}

}  // namespace

std::optional<std::string> inflate(std::string_view packed, size_t cap, Packing packing) {
  z_stream stream{};
  if (inflateInit2(&stream, windowBits(packing)) != Z_OK) return std::nullopt;
  stream.next_in = data(packed);
  stream.avail_in = static_cast<uInt>(packed.size());

  std::string bytes;
  int state = Z_OK;
  while (state == Z_OK) {
    const size_t had = bytes.size();
    // One byte above the cap is enough to learn that there is more.
    const size_t room = std::min(std::max<size_t>(packed.size() * 4, 4096) + had, cap + 1 - had);
    if (room == 0) break;
    bytes.resize(had + room);
    stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + had);
    stream.avail_out = static_cast<uInt>(room);
    state = ::inflate(&stream, Z_NO_FLUSH);
    bytes.resize(bytes.size() - stream.avail_out);
    if (state == Z_OK && stream.avail_in == 0 && stream.avail_out > 0) break;  // cut off
  }
  inflateEnd(&stream);
  if (state != Z_STREAM_END || bytes.size() > cap) return std::nullopt;
  return bytes;
}

std::string deflate(std::string_view bytes, Packing packing, int level) {
  z_stream stream{};
  if (packing == Packing::detect) packing = Packing::zlib;
  if (deflateInit2(&stream, level, Z_DEFLATED, windowBits(packing), 8, Z_DEFAULT_STRATEGY) !=
      Z_OK) {
    return {};
  }
  std::string packed(deflateBound(&stream, bytes.size()), '\0');
  stream.next_in = data(bytes);
  stream.avail_in = static_cast<uInt>(bytes.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  ::deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

}  // namespace base
