#include "service/content/DownloadEnd.h"

#include <algorithm>

#include "base/Bytes.h"
#include "base/Log.h"
#include "base/Wait.h"
#include "service/content/Thumbnail.h"

namespace service {
namespace {

using Kind = ContentFault::Kind;

const char* const kCookieName = "ZVFTN";

enum ErrorNumber { noTicket = -5001, noSuchFile = -5002, noThumbnail = -5003 };

bool faulty(const std::optional<ContentFault>& fault, Kind kind) {
  return fault && fault->kind == kind;
}

ServedFile refuse(int status, int64_t number) {
  return {{status, {{"X-ErrNo", std::to_string(number)}}, ""}};
}

std::string cookie(const base::HttpRequest& request, std::string_view name) {
  const std::string all = request.header("Cookie");
  for (const std::string_view raw : base::split(all, ';')) {
    const std::string_view part = base::trim(raw);
    const size_t equals = part.find('=');
    if (equals != std::string_view::npos && part.substr(0, equals) == name) {
      return std::string(part.substr(equals + 1));
    }
  }
  return {};
}

struct Range {
  int64_t first = 0;
  int64_t last = 0;
};

/// "bytes=5-9", "bytes=5-" or "bytes=-5" of a file of the size. None when it cannot be satisfied.
std::optional<Range> readRange(std::string_view text, int64_t size) {
  if (!text.starts_with("bytes=")) return std::nullopt;
  text.remove_prefix(6);
  const size_t dash = text.find('-');
  if (dash == std::string_view::npos) return std::nullopt;
  const auto first = base::toNumber<int64_t>(text.substr(0, dash));
  const auto last = base::toNumber<int64_t>(text.substr(dash + 1));
  if (!first && !last) return std::nullopt;
  Range range{first.value_or(0), last.value_or(size - 1)};
  if (!first) range = {std::max<int64_t>(0, size - *last), size - 1};
  range.last = std::min(range.last, size - 1);
  if (range.first < 0 || range.first > range.last) return std::nullopt;
  return range;
}

}  // namespace

DownloadLink DownloadEnd::link(const std::string& address, uint64_t user, std::string_view sha1,
                               std::string_view fileName) const {
  const std::string ticket = base::ByteWriter().write<uint64_t>(user).write(sha1).bytes();
  return {"http://" + address + "/file/" + base::toHex(sha1) + "/" + base::percentEncode(fileName),
          kCookieName, base::toHex(signer_.seal("download", ticket))};
}

std::string DownloadEnd::thumbnailUrl(const std::string& address, std::string_view sha1,
                                      bool film) const {
  const std::string sealed = base::toHex(signer_.seal("thumbnail", sha1));
  return "http://" + address + (film ? "/film/" : "/picture?id=") + sealed;
}

ServedFile DownloadEnd::answer(const base::HttpRequest& request,
                               const std::optional<ContentFault>& fault) {
  const std::string path = request.path();
  if (path == "/picture") {
    return thumbnail(request.query("id"), std::atoi(request.query("size").c_str()));
  }
  const auto parts = base::split(path, '/');
  if (path.starts_with("/film/") && parts.size() == 4) {
    return thumbnail(std::string(parts[2]), std::atoi(std::string(parts[3]).c_str()));
  }
  if (path.starts_with("/file/")) return file(request, fault);
  return {{404, {}, ""}};
}

ServedFile DownloadEnd::file(const base::HttpRequest& request,
                             const std::optional<ContentFault>& fault) {
  if (faulty(fault, Kind::errorHeader)) return refuse(403, fault->value);
  const std::string path = request.path();
  const auto sha1 = base::fromHex(base::split(path, '/')[2]);
  const auto sealed = base::fromHex(cookie(request, kCookieName));
  const auto ticket = sealed ? signer_.open("download", *sealed) : std::nullopt;
  if (!sha1 || !ticket || ticket->substr(8) != *sha1) return refuse(403, noTicket);
  auto content = store_.open(*sha1);
  if (!content) return refuse(404, noSuchFile);

  const int64_t size = content->size();
  ServedFile served{{200, {{"Accept-Ranges", "bytes"}}, ""}, std::move(content), 0, size};
  const std::string wanted = request.header("Range");
  if (!wanted.empty() && !faulty(fault, Kind::ignoreRange)) {
    const auto range = readRange(wanted, size);
    if (!range) return {{416, {{"Content-Range", "bytes */" + std::to_string(size)}}, ""}};
    served.from = range->first;
    if (faulty(fault, Kind::wrongRange)) {
      served.from = std::min(served.from + fault->value, range->last);
    }
    served.length = range->last - served.from + 1;
    served.head.status = 206;
    served.head.headers.emplace(
        "Content-Range",
        base::format("bytes %lld-%lld/%lld", static_cast<long long>(served.from),
                     static_cast<long long>(range->last), static_cast<long long>(size)));
  }
  served.head.headers.emplace("Content-Length", std::to_string(served.length));
  return served;
}

ServedFile DownloadEnd::thumbnail(const std::string& sealed, int size) {
  const auto bytes = base::fromHex(sealed);
  const auto sha1 = bytes ? signer_.open("thumbnail", *bytes) : std::nullopt;
  if (!sha1) return refuse(403, noTicket);
  if (!store_.size(*sha1)) return refuse(404, noSuchFile);
  const int side = std::clamp(size, 16, 2048);
  const auto kept =
      store_.folder() / "thumbnails" / (base::toHex(*sha1) + "-" + std::to_string(side));
  auto picture = base::readFile(kept);
  if (!picture) {
    picture = makeThumbnail(store_.path(*sha1), side);
    if (!picture) return refuse(404, noThumbnail);
    base::replaceFile(kept, *picture, base::Durable::process);
  }
  return {{200, {{"Content-Type", "image/jpeg"}}, std::move(*picture)}};
}

void send(const ServedFile& served, const std::optional<ContentFault>& fault,
          base::Connection& connection) {
  base::HttpResponse head = served.head;
  head.headers.emplace("Connection", "close");
  if (!connection.write(toBytes(head))) return;
  int64_t left = served.length;
  if (faulty(fault, Kind::cutOff)) left = std::min(left, fault->value);
  std::string piece(faulty(fault, Kind::slow) ? 16'384 : 262'144, '\0');
  for (int64_t at = served.from; left > 0;) {
    const auto most =
        static_cast<size_t>(std::min<int64_t>(left, static_cast<int64_t>(piece.size())));
    const auto count = served.file->readAt(at, piece.data(), most);
    if (!count || *count == 0 || !connection.write({piece.data(), *count})) return;
    at += static_cast<int64_t>(*count);
    left -= static_cast<int64_t>(*count);
    if (faulty(fault, Kind::slow)) base::pause(base::Millis(fault->value));
  }
}

}  // namespace service
