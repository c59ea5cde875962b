#include "platform/documents/PdfDocument.h"

#include <QPainter>
#include <QPdfDocument>
#include <algorithm>
#include <cmath>

namespace platform {
namespace {

constexpr double kMostPixels = 64e6;  // a picture larger than this is a mistake
constexpr int kProbedPages = 10;

/// The count of pages is only a claim of the file.
bool hasPages(const QPdfDocument& document) {
  for (int page = 0; page < std::min(document.pageCount(), kProbedPages); ++page) {
    if (!document.pagePointSize(page).isEmpty()) return true;
  }
  return false;
}

}  // namespace

PdfDocument::PdfDocument(const QString& path)
    : path_(path), document_(std::make_unique<QPdfDocument>(nullptr)) {
  open({});
}

PdfDocument::~PdfDocument() = default;

void PdfDocument::open(const QString& password) {
  document_->setPassword(password);
  const auto error = document_->load(path_);
  if (error == QPdfDocument::Error::IncorrectPassword) {
    state_ = State::locked;
  } else {
    const bool isSound = error == QPdfDocument::Error::None && hasPages(*document_);
    state_ = isSound ? State::ready : State::broken;
  }
}

bool PdfDocument::unlock(const QString& password) {
  std::lock_guard lock(mutex_);
  if (state_ == State::locked) open(password);
  return state_ == State::ready;
}

int PdfDocument::pageCount() const {
  std::lock_guard lock(mutex_);
  return state_ == State::ready ? document_->pageCount() : 0;
}

QSizeF PdfDocument::pageSize(int page) const {
  std::lock_guard lock(mutex_);
  const bool exists = state_ == State::ready && page >= 0 && page < document_->pageCount();
  return exists ? document_->pagePointSize(page) : QSizeF();
}

QImage PdfDocument::picture(int page, double scale, const QRectF& part) const {
  const QSizeF whole = pageSize(page);
  const QRectF wanted = part.isNull() ? QRectF(QPointF(), whole) : part & QRectF(QPointF(), whole);
  const QSize pixels(static_cast<int>(std::ceil(wanted.width() * scale)),
                     static_cast<int>(std::ceil(wanted.height() * scale)));
  if (pixels.isEmpty() || double(pixels.width()) * pixels.height() > kMostPixels) return {};
  QPdfDocumentRenderOptions options;
  if (!part.isNull()) {
    options.setScaledSize((whole * scale).toSize());
    options.setScaledClipRect(QRect((wanted.topLeft() * scale).toPoint(), pixels));
  }
  QImage painted;
  {
    std::lock_guard lock(mutex_);
    painted = document_->render(page, pixels, options);
  }
  if (painted.isNull()) return {};
  QImage paper(painted.size(), QImage::Format_RGB32);
  paper.fill(Qt::white);
  QPainter painter(&paper);
  painter.drawImage(0, 0, painted);
  painter.end();
  return paper;
}

}  // namespace platform
