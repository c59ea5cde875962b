#include "sdk/patch/package/SignedPackage.h"

#include <QtEndian>

namespace patch {
namespace {

using platform::SigningKey;

constexpr std::string_view kMagic = "ZVPATCH1";
constexpr size_t kVersionSize = sizeof(int64_t);

}  // namespace

std::string signPackage(std::string archive, int64_t version, const SigningKey& key) {
  char number[kVersionSize];
  qToBigEndian(version, number);
  archive.append(kMagic).append(number, kVersionSize);
  return archive + key.sign(archive);
}

std::optional<int64_t> signedVersion(std::string_view package, std::string_view publicKey) {
  if (package.size() < kMagic.size() + kVersionSize + SigningKey::kSignatureSize)
    return std::nullopt;
  std::string_view covered = package.substr(0, package.size() - SigningKey::kSignatureSize);
  if (!SigningKey::verify(publicKey, covered, package.substr(covered.size()))) return std::nullopt;
  covered.remove_suffix(kVersionSize);
  if (!covered.ends_with(kMagic)) return std::nullopt;
  return qFromBigEndian<int64_t>(covered.data() + covered.size());
}

}  // namespace patch
