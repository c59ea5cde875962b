#pragma once

#include <QImage>
#include <QSizeF>
#include <memory>
#include <mutex>

class QPdfDocument;

namespace platform {

/// A PDF file: its pages as pictures. Any thread; one call at a time works, the others wait.
class PdfDocument {
 public:
  enum class State { ready, locked, broken };

  explicit PdfDocument(const QString& path);
  ~PdfDocument();

  State state() const { return state_; }
  /// False when the password is wrong.
  bool unlock(const QString& password);
  int pageCount() const;
  /// In points.
  QSizeF pageSize(int page) const;
  /// The whole page, or a part of it in its own points, with this many pixels to a point. On white.
  QImage picture(int page, double scale, const QRectF& part = {}) const;

 private:
  void open(const QString& password);

  QString path_;
  mutable std::mutex mutex_;
  std::unique_ptr<QPdfDocument> document_;
  State state_ = State::broken;
};

}  // namespace platform
