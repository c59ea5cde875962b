#pragma once

#include <functional>
#include <memory>

#include "platform/documents/PdfDocument.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Image.h"

/// An open PDF document that keeps the main thread from waiting for it: the work is done on a queue
/// of its own, and answers come on the main thread.
class PDFReader : public std::enable_shared_from_this<PDFReader> {
 public:
  using State = platform::PdfDocument::State;
  using Parsed = std::function<void(State state, int pageCount)>;
  using Thumb = std::function<void(QSizeF pageSize, const ui::Image& image)>;

  explicit PDFReader(QString filePath) : filePath_(std::move(filePath)) {}
  ~PDFReader();

  const QString& filePath() const { return filePath_; }
  /// Again with a password when it is locked. A document without pages counts as broken.
  void parsePDFFile(const QString& password, Parsed parsed);
  /// The page fitted into so many pixels; null when it cannot be drawn. Skipped when `wanted` has
  /// expired by its turn.
  void pageThumbAtIndex(int index, QSizeF pixels, std::weak_ptr<void> wanted, Thumb arrived);
  /// A part of the page, in the page's points. Any thread but main, once the document is ready.
  ui::Image drawPage(int index, const QRectF& part, double scale) const {
    return ui::Image(document_->picture(index, scale, part), scale);
  }

 private:
  const QString filePath_;
  const platform::Queue queue_{"com.zelvar.pdf-reader"};
  std::unique_ptr<platform::PdfDocument> document_;  // made on the queue
};
