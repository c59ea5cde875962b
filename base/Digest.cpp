// The step-by-step calls of the library are the only ones that show SHA-1's state inside a file.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "base/Digest.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/md5.h>
#include <openssl/sha.h>

#include "base/Bytes.h"
#include "base/Files.h"

namespace base {
namespace {

std::string digest(const EVP_MD* kind, std::string_view bytes) {
  std::string result(static_cast<size_t>(EVP_MD_get_size(kind)), '\0');
  EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(result.data()), nullptr,
             kind, nullptr);
  return result;
}

}  // namespace

std::string md5(std::string_view bytes) {
  return digest(EVP_md5(), bytes);
}
std::string sha1(std::string_view bytes) {
  return digest(EVP_sha1(), bytes);
}
std::string sha256(std::string_view bytes) {
  return digest(EVP_sha256(), bytes);
}

std::string hmacSha1(std::string_view key, std::string_view bytes) {
  // The library's call for all of it looks up the algorithm each time, which takes longer.
  static const EVP_MD* const kind = EVP_MD_fetch(nullptr, "SHA1", nullptr);
  std::string result(SHA_DIGEST_LENGTH, '\0');
  const std::unique_ptr<HMAC_CTX, decltype(&HMAC_CTX_free)> context(HMAC_CTX_new(), HMAC_CTX_free);
  HMAC_Init_ex(context.get(), key.data(), static_cast<int>(key.size()), kind, nullptr);
  HMAC_Update(context.get(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  HMAC_Final(context.get(), reinterpret_cast<unsigned char*>(result.data()), nullptr);
  return result;
}

struct Md5::State {
  MD5_CTX context;
};

Md5::Md5() : state_(std::make_unique<State>()) {
  MD5_Init(&state_->context);
}
Md5::~Md5() = default;
void Md5::add(std::string_view bytes) {
  MD5_Update(&state_->context, bytes.data(), bytes.size());
}
std::string Md5::finish() {
  std::string result(MD5_DIGEST_LENGTH, '\0');
  MD5_Final(reinterpret_cast<unsigned char*>(result.data()), &state_->context);
  return result;
}

struct Sha1::State {
  SHA_CTX context;
};

Sha1::Sha1() : state_(std::make_unique<State>()) {
  SHA1_Init(&state_->context);
}
Sha1::Sha1(std::string_view chainingValue, uint64_t bytesBefore) : Sha1() {
  SHA_CTX& now = state_->context;
  ByteReader words(chainingValue);
  for (auto* word : {&now.h0, &now.h1, &now.h2, &now.h3, &now.h4}) *word = words.read<uint32_t>();
  now.Nl = static_cast<SHA_LONG>(bytesBefore << 3);
  now.Nh = static_cast<SHA_LONG>(bytesBefore >> 29);
}
Sha1::~Sha1() = default;
void Sha1::add(std::string_view bytes) {
  SHA1_Update(&state_->context, bytes.data(), bytes.size());
}
std::string Sha1::chainingValue() const {
  const SHA_CTX& now = state_->context;
  ByteWriter words;
  for (const auto word : {now.h0, now.h1, now.h2, now.h3, now.h4}) words.write<uint32_t>(word);
  return std::move(words).bytes();
}
std::string Sha1::finish() {
  std::string result(SHA_DIGEST_LENGTH, '\0');
  SHA1_Final(reinterpret_cast<unsigned char*>(result.data()), &state_->context);
  return result;
}

std::optional<FileDigests> digestFile(const std::filesystem::path& path) {
  const auto file = File::open(path, FileMode::read);
  if (!file) return std::nullopt;
  Md5 md5;
  Sha1 sha1;
  std::string piece(kDigestPiece, '\0');
  for (;;) {
    const auto count = file->read(piece.data(), piece.size());
    if (!count) return std::nullopt;
    if (*count == 0) return FileDigests{md5.finish(), sha1.finish()};
    md5.add({piece.data(), *count});
    sha1.add({piece.data(), *count});
  }
}

}  // namespace base
