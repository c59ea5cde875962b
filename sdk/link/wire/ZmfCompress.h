#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

/// Compression as the flags of a packet ask for it. Any thread.
namespace QELXP {

/// Bits of a packet's flags that concern compression.
inline constexpr uint32_t kMayCompress = 0x1;
inline constexpr uint32_t kIsCompressed = 0x2;
/// zlib, the only method.
inline constexpr uint32_t kMethodZlib = 0x8;

inline constexpr int kNotAsked = 1;
inline constexpr int kUnknownMethod = -99;
inline constexpr int kCompressFailed = -2;
inline constexpr int kUnCompressFailed = -1;

/// Both answer 0 on success and leave `out` alone otherwise. What would grow beyond `room` fails;
/// no peer can make us allocate more than its bytes really hold.
struct CZmfCompressCli {
  static int Compress(uint32_t flags, std::string_view in, std::string& out,
                      size_t room = std::numeric_limits<size_t>::max());
  static int UnCompress(uint32_t flags, std::string_view in, std::string& out, uint64_t room);
};

struct CZmfCompress {
  static int Compress(uint32_t flags, std::string_view in, std::string& out, size_t room);
  static int UnCompress(uint32_t flags, std::string_view in, std::string& out, uint64_t room);
  /// Without a look at flags.
  static int UnZip(std::string_view in, std::string& out, uint64_t room);
};

}  // namespace QELXP
