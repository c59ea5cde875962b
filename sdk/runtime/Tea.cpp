#include "sdk/runtime/Tea.h"

#include <endian.h>

#include <algorithm>
#include <cstring>

#include "sdk/runtime/XpSystem.h"

namespace {

constexpr size_t kBlock = 8;
constexpr size_t kKey = 16;
constexpr size_t kSalt = 2;
constexpr size_t kTail = 7;  // zero bytes that tell a right key from a wrong one
constexpr uint32_t kDelta = 0x9E3779B9;
constexpr int kCycles = 16;

uint32_t wordAt(const char* bytes) {
  uint32_t word;
  std::memcpy(&word, bytes, sizeof word);
  return be32toh(word);
}

void storeWord(uint32_t word, char* to) {
  word = htobe32(word);
  std::memcpy(to, &word, sizeof word);
}

struct Block {
  uint32_t y = 0;
  uint32_t z = 0;

  static Block at(const char* bytes) { return {wordAt(bytes), wordAt(bytes + 4)}; }
  void store(char* to) const {
    storeWord(y, to);
    storeWord(z, to + 4);
  }
  Block operator^(const Block& other) const { return {y ^ other.y, z ^ other.z}; }
};

class Cipher {
 public:
  explicit Cipher(const char* key)
      : k0_(wordAt(key)), k1_(wordAt(key + 4)), k2_(wordAt(key + 8)), k3_(wordAt(key + 12)) {}

  Block encrypt(Block block) const {
    auto [y, z] = block;
    uint32_t sum = 0;
    for (int i = 0; i < kCycles; ++i) {
      sum += kDelta;
      y += ((z << 4) + k0_) ^ (z + sum) ^ ((z >> 5) + k1_);
      z += ((y << 4) + k2_) ^ (y + sum) ^ ((y >> 5) + k3_);
    }
    return {y, z};
  }

  Block decrypt(Block block) const {
    auto [y, z] = block;
    uint32_t sum = kDelta * kCycles;
    for (int i = 0; i < kCycles; ++i) {
      z -= ((y << 4) + k2_) ^ (y + sum) ^ ((y >> 5) + k3_);
      y -= ((z << 4) + k0_) ^ (z + sum) ^ ((z >> 5) + k1_);
      sum -= kDelta;
    }
    return {y, z};
  }

 private:
  uint32_t k0_, k1_, k2_, k3_;
};

}  // namespace

void TeaEncryptECB(const char* in, const char* key, char* out) {
  Cipher(key).encrypt(Block::at(in)).store(out);
}

void TeaDecryptECB(const char* in, const char* key, char* out) {
  Cipher(key).decrypt(Block::at(in)).store(out);
}

std::string ulvo_symmetry_encrypt2(std::string_view plain, std::string_view key) {
  if (key.size() != kKey) return {};
  const size_t least = 1 + kSalt + plain.size() + kTail;
  const size_t pad = (kBlock - least % kBlock) % kBlock;

  std::string text;
  text.reserve(least + pad);
  text += static_cast<char>((xp_rand() & 0xF8) | pad);
  for (size_t i = 0; i < pad + kSalt; ++i) text += static_cast<char>(xp_rand());
  text += plain;
  text.append(kTail, '\0');

  const Cipher cipher(key.data());
  Block mixed, sealed;  // of the block before
  for (size_t at = 0; at < text.size(); at += kBlock) {
    const Block input = Block::at(&text[at]) ^ sealed;
    sealed = cipher.encrypt(input) ^ mixed;
    mixed = input;
    sealed.store(&text[at]);
  }
  return text;
}

std::optional<std::string> ulvo_symmetry_decrypt2(std::string_view sealed, std::string_view key) {
  if (key.size() != kKey || sealed.size() < 2 * kBlock || sealed.size() % kBlock != 0) return {};
  const Cipher cipher(key.data());
  std::string text(sealed.size(), '\0');
  Block mixed, before;
  for (size_t at = 0; at < sealed.size(); at += kBlock) {
    const Block block = Block::at(&sealed[at]);
    mixed = cipher.decrypt(block ^ mixed);
    (mixed ^ before).store(&text[at]);
    before = block;
  }

  const size_t start = 1 + (text[0] & 7) + kSalt;
  if (start + kTail > text.size()) return {};
  const size_t end = text.size() - kTail;
  if (std::any_of(text.begin() + static_cast<ptrdiff_t>(end), text.end(),
                  [](char byte) { return byte != 0; })) {
    return {};
  }
  text.resize(end);
  text.erase(0, start);
  return text;
}
