#include "service/account/Links.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <limits>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Text.h"
#include "base/net/HttpServer.h"

namespace service {
namespace {

constexpr int64_t kOpenMs = 24 * 3600 * 1000;
constexpr std::string_view kCookie = "zvticket";
constexpr const char* kShareLink = "share";

/// The value of our cookie in "a=1; zvticket=2".
std::string_view ticketIn(std::string_view cookies) {
  for (const std::string_view part : base::split(cookies, ';')) {
    const std::string_view cookie = base::trim(part);
    const size_t sign = cookie.find('=');
    if (sign != std::string_view::npos && cookie.substr(0, sign) == kCookie) {
      return cookie.substr(sign + 1);
    }
  }
  return {};
}

bool same(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

std::string nameOf(const Grant& grant) {
  if (!grant.shareKey.empty()) return grant.shareKey + "." + kShareLink + ".";
  return std::to_string(grant.album) + "." + std::to_string(grant.member) + ".";
}

Grant grantIn(std::string_view seal) {
  const std::vector<std::string_view> parts = base::split(seal, '.');
  if (parts.size() != 3) return {};
  if (parts[1] == kShareLink) return {.shareKey = std::string(parts[0])};
  const auto number = [](std::string_view text) {
    return base::toNumber<uint64_t>(text).value_or(0);
  };
  return {.album = number(parts[0]), .member = number(parts[1])};
}

std::string contentPath(std::string_view sha, int64_t size) {
  return "/content/" + base::toHex(sha) + "/" + std::to_string(size);
}

}  // namespace

Links::Links(ContentAddress address, std::string secret)
    : address_(std::move(address)), secret_(std::move(secret)) {}

std::string Links::sign(std::string_view text) const {
  return base::toHex(base::hmacSha1(secret_, text));
}

std::string Links::seal(const std::string& text, const Grant& grant) const {
  const std::string through = nameOf(grant);
  return through + sign("member" + through + grant.loginSeal + text);
}

bool Links::isSealOf(std::string_view given, const std::string& text, const Renew& renew) const {
  const std::optional<Grant> grant = renew(grantIn(given));
  return grant && same(given, seal(text, *grant));
}

std::string Links::ticket(std::string_view path, const Grant& grant) const {
  const std::string end =
      std::to_string(grant.shareKey.empty() ? base::clock().wallMs() + kOpenMs
                                            : std::numeric_limits<int64_t>::max());
  return end + "-" + seal(end + std::string(path), grant);
}

bool Links::opens(std::string_view ticket, std::string_view path, const Renew& renew) const {
  const size_t dash = ticket.find('-');
  if (dash == std::string_view::npos) return false;
  const std::string end(ticket.substr(0, dash));
  return base::toNumber<int64_t>(end).value_or(0) > base::clock().wallMs() &&
         isSealOf(ticket.substr(dash + 1), end + std::string(path), renew);
}

std::string Links::server() const {
  return "http://" + address_.host + ":" + std::to_string(address_.downloadPort);
}

Link Links::content(std::string_view sha, int64_t size, std::string_view name,
                    const Grant& grant) const {
  const std::string path = contentPath(sha, size);
  return {server() + path + "?name=" + base::percentEncode(name), std::string(kCookie),
          ticket(path, grant)};
}

std::string Links::open(std::string_view sha, int64_t size, std::string_view name,
                        const Grant& grant) const {
  const Link link = content(sha, size, name, grant);
  return link.url + "&ticket=" + link.cookieValue;
}

std::string Links::thumbnail(std::string_view sha, bool film, const Grant& grant) const {
  const std::string picture = base::toHex(sha);
  const std::string proof = seal("thumbnail" + picture, grant);
  return film ? server() + "/film/" + picture + "/" + proof
              : server() + "/picture/" + picture + "?seal=" + proof;
}

std::string Links::share(std::string_view key) const {
  return server().append(kSharePath).append(key);
}

std::string Links::avatar(uint64_t user) const {
  const std::string number = std::to_string(user);
  return server().append(kAvatars).append(number) + "/" + sign("avatar" + number);
}

std::optional<uint64_t> Links::avatarOwner(std::string_view path) const {
  const std::vector<std::string_view> parts = base::split(path, '/');
  if (parts.size() != 4 || !same(parts[3], sign("avatar" + std::string(parts[2])))) {
    return std::nullopt;
  }
  return base::toNumber<uint64_t>(parts[2]);
}

std::string Links::notePicture(std::string_view id) const {
  return server().append(kNotePictures).append(id) + "/0";
}

std::optional<Download> Links::read(const std::string& target, const std::string& cookie,
                                    const RenewFor& renewFor) const {
  const base::HttpRequest request{"GET", target, {}, {}};
  const std::string path = request.path();
  const std::vector<std::string_view> parts = base::split(path, '/');
  if (parts.size() < 3 || !parts[0].empty()) return std::nullopt;
  const auto sha = base::fromHex(parts[2]);
  if (!sha || sha->size() != 20) return std::nullopt;
  const auto renew = [&](const Grant& grant) { return renewFor(grant, *sha); };
  Download download{.sha = *sha, .size = 0, .name = request.query("name")};

  if (parts[1] == "content" && parts.size() == 4) {
    const std::string asked = request.query("ticket");
    if (!opens(asked.empty() ? ticketIn(cookie) : asked, path, renew)) return std::nullopt;
    download.size = base::toNumber<int64_t>(parts[3]).value_or(0);
    return download;
  }
  const bool film = parts[1] == "film" && parts.size() == 5;
  const bool picture = parts[1] == "picture" && parts.size() == 3;
  if (!film && !picture) return std::nullopt;
  const std::string proof = film ? std::string(parts[3]) : request.query("seal");
  if (!isSealOf(proof, "thumbnail" + base::toHex(*sha), renew)) return std::nullopt;
  // "128*96", or one number.
  const std::string sides = film ? std::string(parts[4]) : request.query("size");
  for (const std::string_view side : base::split(sides, '*')) {
    download.thumbnailSize =
        std::max(download.thumbnailSize, base::toNumber<int>(side).value_or(0));
  }
  if (download.thumbnailSize <= 0) return std::nullopt;
  return download;
}

}  // namespace service
