#include "service/content/DownloadEndpoint.h"

#include <algorithm>

#include "base/Format.h"
#include "base/Wait.h"
#include "service/content/MediaReader.h"

namespace service {
namespace {

using Kind = ContentFault::Kind;

enum ErrorNumber { noTicket = -5001, noSuchFile = -5002, noThumbnail = -5003 };

bool faulty(const std::optional<ContentFault>& fault, Kind kind) {
  return fault && fault->kind == kind;
}

/// The number is for clients, the text for whoever has opened an old address in a browser.
ServedFile refuse(int status, int64_t number) {
  return {{status,
           {{"X-ErrNo", std::to_string(number)}, {"Content-Type", "text/plain; charset=utf-8"}},
           "链接已失效：分享已结束，或文件已被删除或更改。\n"}};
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
  if ((!first && !last) || last.value_or(0) < 0) return std::nullopt;
  Range range{first.value_or(0), last.value_or(size - 1)};
  if (!first) range = {std::max<int64_t>(0, size - *last), size - 1};
  range.last = std::min(range.last, size - 1);
  if (range.first < 0 || range.first > range.last) return std::nullopt;
  return range;
}

/// Narrows what was to be the whole file.
void serveOnly(const Range& range, ServedFile& served) {
  const auto wide = [](int64_t number) { return static_cast<long long>(number); };
  served.head.status = 206;
  served.head.headers.emplace(
      "Content-Range", base::format("bytes %lld-%lld/%lld", wide(range.first), wide(range.last),
                                    wide(served.length)));
  served.from = range.first;
  served.length = range.last - range.first + 1;
}

/// All thumbnails are kept, and whoever has the address of a picture may ask for any size: so there
/// are a few alone. Gives the next that is large enough.
int keptSide(int asked) {
  constexpr int kStep = 64;
  constexpr int kLargest = 2048;
  return (std::clamp(asked, 1, kLargest) + kStep - 1) / kStep * kStep;
}

/// Thumbnails are not synced, so a power cut leaves some of them empty or cut off.
bool isWholeJpeg(std::string_view picture) {
  return picture.ends_with("\xff\xd9");
}

}  // namespace

ServedFile DownloadEndpoint::answer(const base::HttpRequest& request,
                                    const std::optional<ContentFault>& fault) {
  if (faulty(fault, Kind::errorHeader)) return refuse(403, fault->value);
  const auto download = rights_.download(request.target, request.header("Cookie"));
  if (!download) return refuse(403, noTicket);
  if (download->thumbnailSize > 0) return thumbnail(*download);
  auto content = store_.open(download->sha);
  const int64_t size = content ? content->size() : -1;
  // A content that a damaged disk has cut off would reach the client as the whole file.
  if (size != download->size) {
    if (rights_.missing) rights_.missing(*download);
    return refuse(404, noSuchFile);
  }

  ServedFile served{{200, {{"Accept-Ranges", "bytes"}}, ""}, std::move(content), 0, size};
  // The address names the content. A note shows its pictures without the network, too.
  served.head.headers.emplace("Cache-Control", "private, max-age=31536000, immutable");
  // Browsers go on with a download that broke off only when they can tell that it is the same file.
  const std::string tag = '"' + base::toHex(download->sha) + '"';
  served.head.headers.emplace("ETag", tag);
  // A browser saves the file, and never runs a user's HTML as a page of this host.
  served.head.headers.emplace(
      "Content-Disposition", "attachment; filename*=UTF-8''" + base::percentEncode(download->name));
  const std::string wanted = request.header("Range");
  const std::string expected = request.header("If-Range");
  const bool isSame = expected.empty() || expected == tag;
  if (!wanted.empty() && isSame && !faulty(fault, Kind::ignoreRange)) {
    const auto range = readRange(wanted, size);
    if (!range) return {{416, {{"Content-Range", "bytes */" + std::to_string(size)}}, ""}};
    const int64_t skipped = faulty(fault, Kind::wrongRange) ? fault->value : 0;
    serveOnly({std::min(range->first + skipped, range->last), range->last}, served);
  }
  served.head.headers.emplace("Content-Length", std::to_string(served.length));
  return served;
}

ServedFile DownloadEndpoint::thumbnail(const Download& download) {
  const auto turn = waitForTurn(download.sha);
  auto content = store_.open(download.sha);
  if (!content) return refuse(404, noSuchFile);
  const int side = keptSide(download.thumbnailSize);
  auto picture = base::readFile(store_.thumbnailPath(download.sha, side));
  if (!picture || !isWholeJpeg(*picture)) {
    if (base::readFile(store_.thumbnailPath(download.sha, kNoSide)) == none_) {
      return refuse(404, noThumbnail);
    }
    picture = media_.thumbnail(download.sha, std::move(*content), side);
    if (picture == "") store_.keepThumbnail(download.sha, kNoSide, none_);
    if (!picture || picture->empty()) return refuse(404, noThumbnail);
    store_.keepThumbnail(download.sha, side, *picture);
  }
  return {{200, {{"Content-Type", "image/jpeg"}}, std::move(*picture)}};
}

std::shared_ptr<void> DownloadEndpoint::waitForTurn(const std::string& sha) {
  std::unique_lock lock(mutex_);
  hasMade_.wait(lock, [&] { return beingMade_.insert(sha).second; });
  return {nullptr, [this, sha](void*) {
            const std::lock_guard lock(mutex_);
            beingMade_.erase(sha);
            hasMade_.notify_all();
          }};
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
    const auto count = served.content->readAt(at, piece.data(), most);
    if (!count || *count == 0 || !connection.write({piece.data(), *count})) return;
    at += static_cast<int64_t>(*count);
    left -= static_cast<int64_t>(*count);
    if (faulty(fault, Kind::slow)) base::pause(base::Millis(fault->value));
  }
}

}  // namespace service
