#include "app/features/preview/text/TextPagination.h"

#include <QFile>

#include "platform/text/TextDecoding.h"
#include "platform/ui/text/TextPager.h"

namespace {

constexpr int kPagesPerReport = 32;

QByteArray bytesAt(const QString& path, qint64 offset, qint64 length) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) && file.seek(offset) ? file.read(length) : QByteArray();
}

platform::Utf16 utf16Of(const QString& path) {
  return platform::utf16Of(bytesAt(path, 0, 2));
}

/// Of no length at the end of the file.
PaginatedChapter readChapter(const QString& path, qint64 offset) {
  const QByteArray ahead = bytesAt(path, offset, ZVTextChapter::kMostBytes + 1);
  const platform::DecodedText decoded =
      platform::decodePiece(ahead, ZVTextChapter::kMostBytes, utf16Of(path));
  return {.chapter = {.offset = offset, .length = decoded.bytesUsed}, .content = decoded.text};
}

/// At least one whole character further.
int endOfPage(const QString& content, int start, const ZVTextViewerConfig& config) {
  const int end = start + ui::fittingLength(content, start, config.textRect.size(), config.font,
                                            config.lineSpace);
  return end < content.size() && content[end].isLowSurrogate() ? end + 1 : end;
}

}  // namespace

void paginateText(const QString& path, qint64 offset, const ZVTextViewerConfig& config,
                  const std::function<bool(const PaginatedChapter&)>& report) {
  for (PaginatedChapter next; (next = readChapter(path, offset)).chapter.length > 0;) {
    QList<qint32>& borders = next.chapter.pageArray;
    while (borders.last() < next.content.size()) {
      if (next.chapter.pageCount() % kPagesPerReport == 1 && !report(next)) return;
      borders << endOfPage(next.content, borders.last(), config);
    }
    next.isWhole = true;
    if (!report(next)) return;
    offset += next.chapter.length;
  }
}

QString contentAtRange(const QString& path, qint64 offset, qint64 length) {
  const auto decoded = platform::decodeText(bytesAt(path, offset, length), utf16Of(path));
  return decoded ? decoded->text : QString();
}
