#include "platform/documents/PdfDocument.h"

#include <cmath>

#include "base/Log.h"
#include "platform/documents/PdfRequest.h"
#include "platform/foundation/files/Files.h"
#include "platform/sandbox/ReaderProcess.h"

namespace platform {
namespace {

constexpr double kMostPixels = 64e6;  // a picture larger than this is a mistake
constexpr double kLongestSide = 1e9;  // of a whole page, in pixels: files claim any size

}  // namespace

/// The process that reads the file. Its answers are no better than the file is.
class PdfDocument::Reader {
 public:
  /// Null when it cannot be started.
  static std::unique_ptr<Reader> start(const base::File& file, base::Millis limit) {
    auto process = ReaderProcess::start(PDF_READER, {}, file.descriptor(), limit);
    return process ? std::unique_ptr<Reader>(new Reader(std::move(process))) : nullptr;
  }

  PdfSummary open(const QString& password) {
    const std::string bytes = password.toStdString();
    PdfSummary summary{PdfSummary::broken, 0};
    ask({PdfRequest::open, static_cast<int32_t>(bytes.size())}, &summary, sizeof summary, bytes);
    return summary;
  }

  enum class Answer { whole, none, never };

  /// Never when the process has crashed or takes too long.
  Answer ask(const PdfRequest& request, void* answer, uint32_t size, const std::string& more = {}) {
    process_->connection().write({reinterpret_cast<const char*>(&request), sizeof request});
    process_->connection().write(more);
    uint32_t answered = 0;
    if (!process_->read(&answered, sizeof answered)) return Answer::never;
    if (answered == 0) return Answer::none;
    return answered == size && process_->read(answer, size) ? Answer::whole : Answer::never;
  }

 private:
  explicit Reader(std::unique_ptr<ReaderProcess> process) : process_(std::move(process)) {}

  const std::unique_ptr<ReaderProcess> process_;
};

PdfDocument::PdfDocument(const QString& path, base::Millis limit)
    : file_(files::open(path, base::FileMode::read)), limit_(limit) {
  if (file_) open({});
}

PdfDocument::~PdfDocument() = default;

void PdfDocument::open(const QString& password) {
  if (!reader_) reader_ = Reader::start(*file_, limit_);
  if (!reader_) return;
  const PdfSummary summary = reader_->open(password);
  pageCount_ = summary.pageCount;
  state_ = summary.state == PdfSummary::ready    ? State::ready
           : summary.state == PdfSummary::locked ? State::locked
                                                 : State::broken;
  password_ = password;
  if (state_ == State::broken) reader_ = nullptr;
}

bool PdfDocument::unlock(const QString& password) {
  std::lock_guard lock(mutex_);
  if (state_ == State::locked) open(password);
  return state_ == State::ready;
}

bool PdfDocument::ask(const PdfRequest& request, void* answer, size_t size) const {
  std::lock_guard lock(mutex_);
  if (state_ != State::ready || request.page < 0 || request.page >= pageCount_) return false;
  if (harmfulPages_.contains(request.page)) return false;
  if (!reader_) {
    reader_ = Reader::start(*file_, limit_);
    if (!reader_ || reader_->open(password_).state != PdfSummary::ready) return false;
  }
  const auto result = reader_->ask(request, answer, static_cast<uint32_t>(size));
  if (result == Reader::Answer::never) {
    base::logWarning("pdf", "page " + std::to_string(request.page) + " ended its reader");
    harmfulPages_.insert(request.page);
    reader_ = nullptr;
  }
  return result == Reader::Answer::whole;
}

QSizeF PdfDocument::pageSize(int page) const {
  QSizeF size;
  return ask({PdfRequest::measure, page}, &size, sizeof size) ? size : QSizeF();
}

QImage PdfDocument::picture(int page, double scale, const QRectF& part) const {
  const QSizeF whole = pageSize(page);
  const QRectF wanted = part.isNull() ? QRectF(QPointF(), whole) : part & QRectF(QPointF(), whole);
  const double width = std::ceil(wanted.width() * scale);
  const double height = std::ceil(wanted.height() * scale);
  if (!(width >= 1 && height >= 1 && width * height <= kMostPixels)) return {};
  const QSizeF all = whole * scale;
  if (!(all.width() <= kLongestSide && all.height() <= kLongestSide)) return {};
  PdfRequest request{PdfRequest::paint, page, static_cast<int>(width), static_cast<int>(height)};
  if (!part.isNull()) {
    const QSize pixels = all.toSize();
    const QPoint corner = (wanted.topLeft() * scale).toPoint();
    request = {request.action,  page,       request.width, request.height, pixels.width(),
               pixels.height(), corner.x(), corner.y()};
  }
  QImage picture(request.width, request.height, QImage::Format_RGB32);
  return ask(request, picture.bits(), picture.sizeInBytes()) ? picture : QImage();
}

}  // namespace platform
