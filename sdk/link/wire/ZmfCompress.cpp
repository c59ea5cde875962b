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

/// Each thread keeps its own. The tables are so large that the allocator would return them to the
/// system after each packet, and ask for them again with the next.
class Deflater {
 public:
  static z_stream& ofThisThread() {
    thread_local Deflater only;
    deflateReset(&only.stream_);
    return only.stream_;
  }
  Deflater() { deflateInit(&stream_, Z_DEFAULT_COMPRESSION); }
  ~Deflater() { deflateEnd(&stream_); }
  Deflater(const Deflater&) = delete;
  Deflater& operator=(const Deflater&) = delete;

 private:
  z_stream stream_{};
};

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
  z_stream& stream = Deflater::ofThisThread();
  stream.next_in = const_cast<Bytef*>(raw(in));
  stream.avail_in = static_cast<uInt>(in.size());
  stream.next_out = raw(packed);
  stream.avail_out = static_cast<uInt>(packed.size());
  if (deflate(&stream, Z_FINISH) != Z_STREAM_END) return kCompressFailed;
  packed.resize(stream.total_out);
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
