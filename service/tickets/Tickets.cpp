#include "service/tickets/Tickets.h"

#include <openssl/crypto.h>

#include "base/Bytes.h"
#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Text.h"

namespace service {
namespace {

constexpr size_t kSignatureSize = 20;
constexpr size_t kKeySize = 16;
constexpr size_t kLoginIdSize = 8;

/// Those of the purpose "ticket" name no login, so that no sign-out could end them.
std::string purposeOf(TicketKind kind) {
  return "login ticket" + std::to_string(static_cast<int>(kind));
}

}  // namespace

std::string Tickets::sign(std::string_view purpose, std::string_view text) const {
  return base::hmacSha1(secret_, std::string(purpose) + '\0' + std::string(text));
}

TicketLogin Tickets::begin(uint64_t user) const {
  const std::string id = base::random().bytes(kLoginIdSize);
  return {user, id, sealOf_(user, id).value_or("")};
}

std::string Tickets::issue(TicketKind kind, const TicketLogin& login, base::Millis life) const {
  const std::string facts = base::ByteWriter()
                                .write<uint64_t>(login.user)
                                .write<int64_t>(base::clock().wallMs() + life.count())
                                .write(login.id)
                                .bytes();
  return base::toHex(facts + sign(purposeOf(kind), facts + login.seal));
}

std::optional<Tickets::Holder> Tickets::open(TicketKind kind, std::string_view ticket) const {
  const std::string bytes = base::fromHex(ticket).value_or("");
  if (bytes.size() <= kSignatureSize) return std::nullopt;
  const std::string_view facts = std::string_view(bytes).substr(0, bytes.size() - kSignatureSize);
  base::ByteReader reader(facts);
  const auto user = reader.read<uint64_t>();
  const auto end = reader.read<int64_t>();
  const std::string login(reader.take(kLoginIdSize));
  const std::optional<std::string> seal = sealOf_(user, login);
  if (!seal) return std::nullopt;
  const std::string expected = sign(purposeOf(kind), std::string(facts) + *seal);
  if (CRYPTO_memcmp(expected.data(), bytes.data() + facts.size(), kSignatureSize) != 0) {
    return std::nullopt;
  }
  return Holder{{user, login, *seal}, end < base::clock().wallMs()};
}

std::string Tickets::key(std::string_view ticket) const {
  return sign("key", ticket).substr(0, kKeySize);
}

std::string Tickets::openId(uint64_t user) const {
  return base::toUpperHex(sign("openid", std::to_string(user)));
}

}  // namespace service
