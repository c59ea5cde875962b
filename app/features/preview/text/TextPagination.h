#pragma once

#include <functional>

#include "app/features/preview/text/ZVTextChapter.h"
#include "app/features/preview/text/ZVTextViewerConfig.h"

/// What is known of one chapter so far.
struct PaginatedChapter {
  /// Without pages when its bytes are no text.
  ZVTextChapter chapter;
  QString content;
  bool isWhole = false;
};

/// Cuts a file into chapters and these into pages, from a chapter's border to the end. A chapter is
/// reported again and again as it grows, so that its first page can be read at once; false from
/// `report` stops the work. Blocks; any thread.
void paginateText(const QString& path, qint64 offset, const ZVTextViewerConfig& config,
                  const std::function<bool(const PaginatedChapter&)>& report);

/// Of a chapter that paginateText() has found. Empty when the file has changed to something else.
QString contentAtRange(const QString& path, qint64 offset, qint64 length);
