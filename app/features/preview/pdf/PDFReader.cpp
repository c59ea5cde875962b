#include "app/features/preview/pdf/PDFReader.h"

using platform::Queue;

/// Closing it waits for the end of its process.
PDFReader::~PDFReader() {
  Queue::global().async(
      [document = std::shared_ptr(std::move(document_))]() mutable { document = nullptr; });
}

void PDFReader::parsePDFFile(const QString& password, Parsed parsed) {
  queue_.async([self = shared_from_this(), password, parsed = platform::onMain(std::move(parsed))] {
    auto& document = self->document_;
    if (!document) document = std::make_unique<platform::PdfDocument>(self->filePath_);
    if (!password.isEmpty()) document->unlock(password);
    parsed(document->state(), document->pageCount());
  });
}

void PDFReader::pageThumbAtIndex(int index, QSizeF pixels, std::weak_ptr<void> wanted,
                                 Thumb arrived) {
  queue_.async([=, self = shared_from_this(), arrived = platform::onMain(std::move(arrived))] {
    if (wanted.expired()) return;
    const QSizeF size = self->document_->pageSize(index);
    ui::Image image;
    if (!size.isEmpty()) {
      const double scale = size.scaled(pixels, Qt::KeepAspectRatio).width() / size.width();
      image = ui::Image(self->document_->picture(index, scale), scale);
    }
    arrived(size, image);
  });
}
