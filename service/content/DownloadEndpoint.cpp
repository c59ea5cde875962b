#include "service/content/DownloadEndpoint.h"

#include <algorithm>

#include "base/Text.h"
#include "service/content/MediaReader.h"

namespace service {
namespace {

enum ErrorNumber { noTicket = -5001, noSuchFile = -5002, noThumbnail = -5003 };

/// The number is for clients, the text for whoever has opened an old address in a browser.
base::HttpResponse refuse(int status, ErrorNumber number) {
  return {status,
          {{"X-ErrNo", std::to_string(number)}, {"Content-Type", "text/plain; charset=utf-8"}},
          "链接已失效：分享已结束，或文件已被删除或更改。\n"};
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

base::HttpResponse DownloadEndpoint::answer(const base::HttpRequest& request) {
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

  // Browsers go on with a download that broke off only when they can tell that it is the same file.
  const std::string tag = '"' + base::toHex(download->sha) + '"';
  const std::string expected = request.header("If-Range");
  const bool isSame = expected.empty() || expected == tag;
  const std::string wanted = isSame ? request.header("Range") : "";
  const auto range = wanted.empty() ? Range{0, size - 1} : readRange(wanted, size);
  const std::string all = std::to_string(size);
  if (!range) return {416, {{"Content-Range", "bytes */" + all}}, ""};
  const int64_t length = range->last - range->first + 1;
  base::HttpResponse response{
      wanted.empty() ? 200 : 206,
      {{"Accept-Ranges", "bytes"},
       {"Content-Length", std::to_string(length)},
       {"ETag", tag},
       // The address names the content. A note shows its pictures without the network, too.
       {"Cache-Control", "private, max-age=31536000, immutable"},
       // A browser saves the file, and never runs a user's HTML as a page of this host.
       {"Content-Disposition",
        "attachment; filename*=UTF-8''" + base::percentEncode(download->name)}},
      ""};
  if (!wanted.empty()) {
    response.headers.emplace("Content-Range", "bytes " + std::to_string(range->first) + "-" +
                                                  std::to_string(range->last) + "/" + all);
  }
  std::move(*content).appendTo(response, range->first, length);
  return response;
}

base::HttpResponse DownloadEndpoint::thumbnail(const Download& download) {
  const auto turn = turns_.take(download.sha);
  if (!turn) return {.status = 503};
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
  return {200, {{"Content-Type", "image/jpeg"}}, std::move(*picture)};
}

}  // namespace service
