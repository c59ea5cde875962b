#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

/// MD5 and SHA-1, at once or bit by bit. All results are raw bytes; toHex() makes them readable.

std::string md5(std::string_view bytes);
std::string sha1(std::string_view bytes);
std::string sha256(std::string_view bytes);
std::string hmacSha1(std::string_view key, std::string_view bytes);

class Md5 {
 public:
  Md5();
  ~Md5();
  void add(std::string_view bytes);
  /// Call once, at the end.
  std::string finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

class Sha1 {
 public:
  Sha1();
  /// Goes on inside a file: the chaining value there and the number of bytes before it, a multiple
  /// of 64.
  Sha1(std::string_view chainingValue, uint64_t bytesBefore);
  ~Sha1();
  void add(std::string_view bytes);
  /// The five state words as 20 bytes, big-endian, without padding: the digest of a block inside a
  /// file. Only meaningful when a multiple of 64 bytes has been added.
  std::string chainingValue() const;
  std::string finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

struct FileDigests {
  std::string md5;
  std::string sha1;
};

/// How much of a file is read at once. The cloud cuts files into blocks of this size.
constexpr size_t kDigestPiece = 524'288;

/// Both digests in one pass; nullopt when the file cannot be read to its end.
std::optional<FileDigests> digestFile(const std::filesystem::path& path);

}  // namespace base
