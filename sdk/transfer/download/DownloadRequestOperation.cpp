#include "sdk/transfer/download/DownloadRequestOperation.h"

#include <QRegularExpression>

#include "platform/foundation/files/Files.h"
#include "sdk/transfer/download/DownloadErrors.h"
#include "sdk/transfer/download/DownloadLog.h"

using platform::headerValue;

namespace {

constexpr base::Millis kSilence(90'000);
/// Progress is told for pieces of this size, or so often.
constexpr qsizetype kPiece = 256 << 10;
constexpr int64_t kProgressMs = 100;

/// "bytes 200-999/1000" as its three numbers; none for anything else.
struct ContentRange {
  int64_t first = 0;
  int64_t last = 0;
  int64_t total = 0;
};

std::optional<ContentRange> readContentRange(const QByteArray& value) {
  static const QRegularExpression form(QStringLiteral("^bytes (\\d+)-(\\d+)/(\\d+)$"));
  const auto match = form.match(QString::fromLatin1(value));
  if (!match.hasMatch()) return std::nullopt;
  return ContentRange{match.captured(1).toLongLong(), match.captured(2).toLongLong(),
                      match.captured(3).toLongLong()};
}

/// Tickets that open downloads have no place in the log.
QString describe(const platform::HttpHeaders& headers) {
  QString text;
  for (const auto& [name, value] : headers) {
    const bool secret = name.compare("Set-Cookie", Qt::CaseInsensitive) == 0;
    text += QString::fromUtf8(name + ": " + (secret ? QByteArray("***") : value) + "; ");
  }
  return text;
}

}  // namespace

platform::HttpRequest DownloadRequestOperation::makeRequest() {
  platform::HttpRequest request;
  request.url = attempt_.url;
  request.silence = kSilence;
  // The name stays in the address, so that its certificate counts and the server knows its host.
  if (attempt_.strategy) request.connectTo = attempt_.strategy->address();
  request.sink = shared_from_this();
  const int64_t have = attempt_.asksForRest ? platform::files::size(attempt_.targetFile) : 0;
  if (have > 0) request.headers.append({"Range", "bytes=" + QByteArray::number(have) + '-'});
  if (!attempt_.header) return request;
  const QMap<QString, QString> headers = attempt_.header();
  for (auto header = headers.begin(); header != headers.end(); ++header) {
    request.headers.append({header.key().toUtf8(), header.value().toUtf8()});
  }
  return request;
}

void DownloadRequestOperation::start(Progress progress, End end) {
  progress_ = std::move(progress);
  end_ = std::move(end);
  platform::HttpEvents events;
  events.end = [self = shared_from_this()](const platform::Error& error) { self->finish(error); };
  call_ = platform::HttpClient::forFiles().start(makeRequest(), std::move(events));
}

void DownloadRequestOperation::cancel() {
  if (call_) call_->cancel();
}

bool DownloadRequestOperation::begin(const platform::HttpResponse& response) {
  failure_ = judge(response);
  return !failure_;
}

/// Prepares the file for what is coming.
platform::Error DownloadRequestOperation::judge(const platform::HttpResponse& response) {
  if (response.status >= 300) {
    platform::logInfo(kDownloadLog,
                      QStringLiteral("downloadSDK receive response, statues code: %1 header:%2")
                          .arg(response.status)
                          .arg(describe(response.headers)));
    return refusalOf(response);
  }
  int64_t offset = 0;
  bool ok = false;
  total_ = headerValue(response.headers, "Content-Length").toLongLong(&ok);
  if (!ok) total_ = -1;
  if (response.status == 206) {
    const auto range = readContentRange(headerValue(response.headers, "Content-Range"));
    if (!range || range->first > platform::files::size(attempt_.targetFile)) {
      // What comes does not join what is there. From an empty file the next attempt begins anew.
      if (const auto error = openTarget(0)) return error;
      return downloadError(kDownloadBadAnswer, QStringLiteral("the range does not fit"));
    }
    offset = range->first;
    total_ = range->total;
  } else if (isPage(response) && platform::files::size(attempt_.targetFile) > 0) {
    // What has arrived so far must not give way to it.
    return otherContent(true);
  }
  return openTarget(offset);
}

/// Whether a network seems to have answered with a page of its own.
bool DownloadRequestOperation::isPage(const platform::HttpResponse& response) const {
  if (attempt_.size == 0) return false;
  return total_ >= 0 ? total_ != attempt_.size
                     : headerValue(response.headers, "Content-Type").startsWith("text/html");
}

platform::Error DownloadRequestOperation::refusalOf(const platform::HttpResponse& response) {
  for (const char* name : {"X-ErrNo", "User-ReturnCode"}) {
    const int code = headerValue(response.headers, name).toInt();
    if (code != 0) return {QString::fromLatin1(name), code, {}, {}};
  }
  if (response.status == 416) {
    const int64_t have = platform::files::size(attempt_.targetFile);
    isWholeAlready_ =
        headerValue(response.headers, "Content-Range") == "bytes */" + QByteArray::number(have);
    // Makes the file when the whole of it is nothing.
    if (isWholeAlready_) return openTarget(have);
    if (const auto error = openTarget(0)) return error;
  }
  return downloadError(kDownloadBadAnswer, QStringLiteral("HTTP status %1").arg(response.status));
}

/// Cuts the file to what is right in it, and goes on behind that.
platform::Error DownloadRequestOperation::openTarget(int64_t offset) {
  const auto open = [&] {
    return platform::files::open(attempt_.targetFile, base::FileMode::readWrite);
  };
  target_ = open();
  if (!target_) {
    // The cache may have been cleared since the download was asked for.
    platform::files::createFolder(attempt_.targetFile.section('/', 0, -2));
    target_ = open();
  }
  offset_ = offset;
  digest_.reset();
  if (offset == 0) digest_.emplace();
  if (target_ && target_->truncate(offset) && target_->seek(offset)) return {};
  return downloadError(kDownloadNotStored, QStringLiteral("the file cannot be opened"));
}

bool DownloadRequestOperation::take(const char* bytes, size_t size) {
  if (isWholeAlready_) return true;  // a page that explains it
  if (!target_->write({bytes, size})) {
    failure_ = downloadError(kDownloadNotStored, QStringLiteral("the disk takes no more"));
    return false;
  }
  if (digest_) digest_->add({bytes, size});
  offset_ += static_cast<int64_t>(size);
  if (!tellsProgress_) return true;
  piece_.append(bytes, static_cast<qsizetype>(size));
  const int64_t now = base::clock().monotonicMs();
  if (piece_.size() >= kPiece || now - lastProgressMs_ >= kProgressMs) {
    lastProgressMs_ = now;
    flushProgress();
  }
  return true;
}

void DownloadRequestOperation::flushProgress() {
  if (!piece_.isEmpty()) progress_(offset_, total_, std::exchange(piece_, {}));
}

void DownloadRequestOperation::finish(const platform::Error& error) {
  platform::Error why = failure_ ? failure_ : error;
  const bool isCutOff = !isWholeAlready_ && total_ >= 0 && offset_ != total_;
  // Somebody who clears the cache in between takes the file away: the next attempt begins anew.
  if (!why && (isCutOff || !platform::files::exists(attempt_.targetFile))) {
    why = {platform::kHttpErrorDomain, platform::httpConnectionLost, {}, {}};
  }
  target_.reset();
  if (digest_) sha1_ = QByteArray::fromStdString(digest_->finish());
  flushProgress();
  call_.reset();
  progress_ = nullptr;
  std::exchange(end_, nullptr)(why);
}
