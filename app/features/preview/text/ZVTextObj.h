#pragma once

#include <deque>
#include <vector>

#include "app/features/preview/text/TextPagination.h"
#include "platform/ui/Object.h"

/// A text file as a book: chapters of about a mebibyte, cut into pages that are numbered through
/// the whole file. Only the borders are kept, and cached on disk with the page last read. Main
/// thread; a worker finds the pages, and stops when the object goes.
class ZVTextObj final : public ui::Object {
 public:
  /// Starts with what the cache knows of this version of the file.
  ZVTextObj(const QString& path, const ZVTextViewerConfig& config);

  /// Finds the pages that are not known yet. `grown` is called whenever there are more, and last
  /// when isLoaded(). A piece that does not decode is left out.
  void load(std::function<void()> grown);
  bool isLoaded() const { return isLoaded_; }
  /// From 0 to 1.
  double progress() const;

  bool isEmptyFile() const { return fileSize_ == 0; }
  /// As far as known. None in the end when the file is empty or no text.
  int pageCount() const;
  /// Null for a page that it does not have.
  QString stringOfPage(int page);
  /// The page last read. It may lie beyond pageCount() until isLoaded().
  int record() const { return record_; }
  void setRecord(int page);
  /// For good: this object writes nothing any more.
  void removeFromDisk();

 private:
  void add(const PaginatedChapter& found);
  void finishLoading();
  const QString& contentOf(const ZVTextChapter& chapter, const QString& known = {});
  void saveToDisk() const;
  void loadFromDisk();

  const QString path_;
  const ZVTextViewerConfig config_;
  const qint64 fileSize_;
  QString cachePath_;
  std::vector<ZVTextChapter> chapters_;  // none is without pages
  qint64 bytesDone_ = 0;                 // the end of the last whole chapter
  bool isLoaded_ = false;
  int record_ = 0;
  std::deque<std::pair<qint64, QString>> decoded_;  // of the last two chapters read, by offset
};
