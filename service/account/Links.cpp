#include "service/account/Links.h"

#include <openssl/crypto.h>

#include <algorithm>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Text.h"
#include "base/net/HttpServer.h"

namespace service {
namespace {

constexpr int64_t kOpenMs = 24 * 3600 * 1000;
constexpr std::string_view kCookie = "zvticket";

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

std::string contentPath(std::string_view sha, int64_t size) {
  return "/content/" + base::toHex(sha) + "/" + std::to_string(size);
}

}  // namespace

Links::Links(ContentAddress address, std::string secret)
    : address_(std::move(address)), secret_(std::move(secret)) {}

std::string Links::sign(std::string_view text) const {
  return base::toHex(base::hmacSha1(secret_, text));
}

std::string Links::seal(const std::string& text, Membership member) const {
  if (member.album == 0) return sign(text);
  const std::string holder = std::to_string(member.album) + "." + std::to_string(member.user) + ".";
  return holder + sign("member" + holder + text);
}

bool Links::isSealOf(std::string_view given, const std::string& text,
                     const StillHolds& stillHolds) const {
  const std::vector<std::string_view> parts = base::split(given, '.');
  const auto number = [&](size_t at) { return base::toNumber<uint64_t>(parts[at]).value_or(0); };
  const Membership member = parts.size() == 3 ? Membership{number(0), number(1)} : Membership();
  return same(given, seal(text, member)) && (member.album == 0 || stillHolds(member));
}

std::string Links::ticket(std::string_view path, Membership member) const {
  const std::string end = std::to_string(base::clock().wallMs() + kOpenMs);
  return end + "-" + seal(end + std::string(path), member);
}

bool Links::opens(std::string_view ticket, std::string_view path,
                  const StillHolds& stillHolds) const {
  const size_t dash = ticket.find('-');
  if (dash == std::string_view::npos) return false;
  const std::string end(ticket.substr(0, dash));
  return base::toNumber<int64_t>(end).value_or(0) > base::clock().wallMs() &&
         isSealOf(ticket.substr(dash + 1), end + std::string(path), stillHolds);
}

std::string Links::server() const {
  return "http://" + address_.host + ":" + std::to_string(address_.downloadPort);
}

Link Links::content(std::string_view sha, int64_t size, std::string_view name,
                    Membership member) const {
  const std::string path = contentPath(sha, size);
  return {server() + path + "?name=" + base::percentEncode(name), std::string(kCookie),
          ticket(path, member)};
}

std::string Links::open(std::string_view sha, int64_t size, std::string_view name,
                        Membership member) const {
  const Link link = content(sha, size, name, member);
  return link.url + "&ticket=" + link.cookieValue;
}

std::string Links::thumbnail(std::string_view sha, bool film, Membership member) const {
  const std::string picture = base::toHex(sha);
  const std::string proof = seal("thumbnail" + picture, member);
  return film ? server() + "/film/" + picture + "/" + proof
              : server() + "/picture/" + picture + "?seal=" + proof;
}

std::string Links::share(std::string_view key) const {
  return server().append(kSharePath).append(key);
}

std::string Links::avatar(uint64_t user) const {
  return server().append(kAvatars).append(std::to_string(user));
}

std::string Links::notePicture(std::string_view id) const {
  return server().append(kNotePictures).append(id) + "/0";
}

std::optional<Download> Links::read(const std::string& target, const std::string& cookie,
                                    const StillHolds& stillHolds) const {
  const base::HttpRequest request{"GET", target, {}, {}};
  const std::string path = request.path();
  const std::vector<std::string_view> parts = base::split(path, '/');
  if (parts.size() < 3 || !parts[0].empty()) return std::nullopt;
  const auto sha = base::fromHex(parts[2]);
  if (!sha || sha->size() != 20) return std::nullopt;
  Download download{.sha = *sha, .size = 0, .name = request.query("name")};

  if (parts[1] == "content" && parts.size() == 4) {
    const std::string asked = request.query("ticket");
    if (!opens(asked.empty() ? ticketIn(cookie) : asked, path, stillHolds)) return std::nullopt;
    download.size = base::toNumber<int64_t>(parts[3]).value_or(0);
    return download;
  }
  const bool film = parts[1] == "film" && parts.size() == 5;
  const bool picture = parts[1] == "picture" && parts.size() == 3;
  if (!film && !picture) return std::nullopt;
  const std::string proof = film ? std::string(parts[3]) : request.query("seal");
  if (!isSealOf(proof, "thumbnail" + base::toHex(*sha), stillHolds)) return std::nullopt;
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
