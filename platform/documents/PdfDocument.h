#pragma once

#include <QImage>
#include <QSizeF>
#include <atomic>
#include <memory>
#include <mutex>
#include <set>

#include "base/Clock.h"
#include "base/Files.h"

namespace platform {

struct PdfRequest;

/// A PDF file: its pages as pictures. A file can be made to crash, hang or take over what reads it,
/// so each has a process of its own, in a sandbox where the machine has one. Any thread; the calls
/// for one document wait for each other.
class PdfDocument {
 public:
  enum class State { ready, locked, broken };

  /// What takes longer than the limit has failed.
  explicit PdfDocument(const QString& path, base::Millis limit = base::Millis(10'000));
  ~PdfDocument();

  State state() const { return state_; }
  /// False when the password is wrong.
  bool unlock(const QString& password);
  int pageCount() const { return pageCount_; }
  /// In points.
  QSizeF pageSize(int page) const;
  /// The whole page, or a part of it in its own points, with this many pixels to a point. On white.
  /// Null when the page is missing or cannot be drawn.
  QImage picture(int page, double scale, const QRectF& part = {}) const;

 private:
  class Reader;

  void open(const QString& password);
  /// False without an answer of this size.
  bool ask(const PdfRequest& request, void* answer, size_t size) const;

  const std::optional<base::File> file_;
  const base::Millis limit_;
  std::atomic<State> state_ = State::broken;
  std::atomic<int> pageCount_ = 0;
  mutable std::mutex mutex_;
  QString password_;
  mutable std::unique_ptr<Reader> reader_;
  mutable std::set<int> harmfulPages_;  // not asked for again
};

}  // namespace platform
