#include "sdk/runtime/http/HttpResponseReader.h"

#include <algorithm>

#include "base/Format.h"
#include "sdk/runtime/XpText.h"
#include "sdk/runtime/http/HttpLog.h"

namespace runtime {
namespace {

constexpr size_t kLongestHead = 10'240;
constexpr std::string_view kHeadEnd = "\r\n\r\n";

}  // namespace

using Outcome = HttpResponseReader::Outcome;

Outcome HttpResponseReader::take(std::string_view& bytes) {
  if (!hasHead()) {
    const Outcome outcome = takeHead(bytes);
    if (outcome != Outcome::more || !hasHead()) return outcome;
  }
  if (left_ == 0u) return bodyEnded();
  if (bytes.empty()) return Outcome::more;
  return chunker_ ? takeChunks(bytes) : takeBody(bytes);
}

Outcome HttpResponseReader::takeHead(std::string_view& bytes) {
  const size_t before = start_.size();
  start_.append(bytes.substr(0, kLongestHead - before));
  const size_t end = start_.find(kHeadEnd, before - std::min(before, kHeadEnd.size() - 1));
  if (end == std::string::npos) {
    bytes = {};
    if (start_.size() < kLongestHead) return Outcome::more;
    return fail(HttpResult::failed, XPLogLevel::error,
                base::format("before [%zu] not recv Head Complete,let it Error", kLongestHead));
  }
  start_.resize(end + kHeadEnd.size());
  bytes.remove_prefix(start_.size() - before);
  head_ = HttpResponseHead(gbk_ ? xp::fromGbk(start_).value_or(start_) : start_);
  return judge();
}

Outcome HttpResponseReader::judge() {
  const auto status = head_.status();
  if (!status)
    return fail(HttpResult::failed, XPLogLevel::error,
                "Error Analyse Code Head [" + head_.forLog() + "] not find HTTP");
  status_ = *status;
  switch (status_) {
    case 200:
    case 206:
    case 500:  // read like a success; callers look at the status
      return prepareBody();
    case 301:
    case 302:
    case 303:
    case 307:
      return location().empty() ? fail(HttpResult::notFound) : Outcome::redirect;
    case 304:
      return fail(HttpResult::notModified);
    case 401:
    case 402:
      return fail(HttpResult::refused);
    case 404:
      return fail(HttpResult::notFound);
    case 416:
      return emptyAndStartOver();
    case 503:
      return fail(HttpResult::unavailable);
    default:
      return fail(HttpResult::failed);
  }
}

Outcome HttpResponseReader::prepareBody() {
  if (head_.isChunked()) {
    chunker_.emplace(head_.announcesTrailer());
  } else if (head_.find("Content-Length")) {
    left_ = head_.length();
    if (!left_) return fail(HttpResult::failed);
    if (left_ == 0u)
      httpLog(logId_, XPLogLevel::error, "strResponseHead !bChunked Content-Length=0,Complete");
  }
  if (!post_ && status_ == 206) return preparePart();
  if (status_ == 500 && writer_.IsFile()) return Outcome::more;
  // The server sends everything, whatever was asked for.
  if (writer_.GetLength() > 0 && !writer_.SetLength0()) return fail(HttpResult::storage);
  version_ = versionNow();
  total_ = left_;
  return Outcome::more;
}

std::string HttpResponseReader::versionNow() const {
  return head_.find("ETag").value_or(head_.find("Last-Modified").value_or(""));
}

/// The response brings a part of the whole: it has to begin where the bytes end that are held, and
/// to belong to them.
Outcome HttpResponseReader::preparePart() {
  const auto range = head_.range();
  const bool fits = range && range->start == writer_.GetLength();
  const bool changed = !version_.empty() && versionNow() != version_;
  if (!fits || changed) return emptyAndStartOver();
  held_ = range->start;
  if (left_) total_ = std::max(range->start + *left_, range->total);
  if (!left_ && range->total > 0) total_ = range->total;
  return Outcome::more;
}

/// What a server says about its own failure must not end up in a file that is being fetched.
CDataWriter& HttpResponseReader::out() {
  return status_ == 500 && writer_.IsFile() ? complaint_ : writer_;
}

Outcome HttpResponseReader::takeBody(std::string_view& bytes) {
  const std::string_view piece =
      bytes.substr(0, std::min<uint64_t>(left_.value_or(bytes.size()), bytes.size()));
  bytes.remove_prefix(piece.size());
  if (!out().Write(piece))
    return fail(HttpResult::storage, XPLogLevel::notice,
                base::format("Write Content Len[%zu] FAIL", piece.size()));
  if (!left_) return Outcome::more;
  *left_ -= piece.size();
  return *left_ > 0 ? Outcome::more : bodyEnded();
}

/// A server may bring less than the part that was asked for.
Outcome HttpResponseReader::bodyEnded() const {
  return writer_.GetLength() < total_.value_or(0) ? Outcome::again : Outcome::complete;
}

Outcome HttpResponseReader::takeChunks(std::string_view& bytes) {
  if (!chunker_->CheckBuffer(bytes, out())) {
    return fail(chunker_->WasStorageFull() ? HttpResult::storage : HttpResult::failed,
                XPLogLevel::notice, chunker_->GetFailure());
  }
  if (!chunker_->IsBodyComplete()) return Outcome::more;
  if (head_.announcesTrailer()) head_.add(chunker_->GetTrailer());
  return bodyEnded();
}

Outcome HttpResponseReader::ended() {
  if (status_ != 200 && status_ != 206) return fail(HttpResult::refused);
  return isOpenEnded() ? Outcome::complete : Outcome::again;
}

Outcome HttpResponseReader::fail(HttpResult result) {
  result_ = result;
  return Outcome::complete;
}

Outcome HttpResponseReader::fail(HttpResult result, XPLogLevel level, const std::string& why) {
  httpLog(logId_, level, why);
  return fail(result);
}

Outcome HttpResponseReader::emptyAndStartOver() {
  httpLog(logId_, XPLogLevel::notice, "Set Recv File 0 Length");
  return writer_.SetLength0() ? Outcome::startOver : fail(HttpResult::storage);
}

}  // namespace runtime
