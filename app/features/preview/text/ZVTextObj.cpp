#include "app/features/preview/text/ZVTextObj.h"

#include <QCborArray>
#include <QCborValue>
#include <QFileInfo>
#include <algorithm>

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"

namespace files = platform::files;
using platform::Queue;

namespace {

/// Borders hold for one version of one file, set in one way.
QString cachePathFor(const QString& path, const ZVTextViewerConfig& config) {
  const QFileInfo file(path);
  const QStringList key{path,
                        QString::number(file.size()),
                        QString::number(file.lastModified().toMSecsSinceEpoch()),
                        QString::number(config.textRect.width()),
                        QString::number(config.textRect.height()),
                        QString::number(config.lineSpace),
                        config.font.toString()};
  return platform::temporaryFolder() + "TextViewer/" + md5Hash(key.join('|'));
}

QCborArray toCbor(const ZVTextChapter& chapter) {
  QCborArray borders;
  for (const qint32 border : chapter.pageArray) borders << border;
  return {chapter.offset, chapter.length, borders};
}

/// Nullopt when it cannot be a chapter.
std::optional<ZVTextChapter> chapterFrom(const QCborArray& stored) {
  ZVTextChapter chapter{stored[0].toInteger(-1), stored[1].toInteger(), {}};
  for (const QCborValue border : stored[2].toArray()) {
    chapter.pageArray << static_cast<qint32>(border.toInteger());
  }
  const bool isSound = chapter.offset >= 0 && chapter.length > 0 &&
                       chapter.length <= ZVTextChapter::kMostBytes && chapter.pageCount() > 0 &&
                       chapter.pageArray[0] == 0 && std::ranges::is_sorted(chapter.pageArray);
  return isSound ? std::optional(chapter) : std::nullopt;
}

}  // namespace

ZVTextObj::ZVTextObj(const QString& path, const ZVTextViewerConfig& config)
    : path_(path),
      config_(config),
      fileSize_(files::size(path)),
      cachePath_(cachePathFor(path, config)) {
  loadFromDisk();
}

// --- Loading ---

void ZVTextObj::load(std::function<void()> grown) {
  const auto found = platform::onMain(weakly([this, grown](const PaginatedChapter& chapter) {
    add(chapter);
    grown();
  }));
  const auto ended = platform::onMain(weakly([this, grown] {
    finishLoading();
    grown();
  }));
  Queue::global().async(
      [found, ended, self = weak_from_this(), path = path_, from = bytesDone_, config = config_] {
        paginateText(path, from, config, [&](const PaginatedChapter& chapter) {
          found(chapter);
          return !self.expired();
        });
        ended();
      });
}

void ZVTextObj::add(const PaginatedChapter& found) {
  const ZVTextChapter& chapter = found.chapter;
  if (found.isWhole) bytesDone_ = chapter.offset + chapter.length;
  if (chapter.pageCount() == 0) return;
  if (!chapters_.empty() && chapters_.back().offset == chapter.offset) chapters_.pop_back();
  const int pagesBefore = pageCount();
  chapters_.emplace_back(chapter).absPageIndex = pagesBefore;
  if (decoded_.empty()) contentOf(chapter, found.content);
}

void ZVTextObj::finishLoading() {
  isLoaded_ = true;
  if (record_ >= pageCount()) record_ = 0;
  saveToDisk();
}

double ZVTextObj::progress() const {
  return isLoaded_ ? 1 : double(bytesDone_) / double(std::max<qint64>(fileSize_, 1));
}

// --- Pages ---

int ZVTextObj::pageCount() const {
  return chapters_.empty() ? 0 : chapters_.back().absPageIndex + chapters_.back().pageCount();
}

QString ZVTextObj::stringOfPage(int page) {
  if (page < 0 || page >= pageCount()) return {};
  const auto after = std::ranges::upper_bound(chapters_, page, {}, &ZVTextChapter::absPageIndex);
  const ZVTextChapter& chapter = *std::prev(after);
  return chapter.stringOfPage(page - chapter.absPageIndex, contentOf(chapter));
}

const QString& ZVTextObj::contentOf(const ZVTextChapter& chapter, const QString& known) {
  for (const auto& [offset, text] : decoded_) {
    if (offset == chapter.offset) return text;
  }
  if (decoded_.size() == 2) decoded_.pop_front();
  const QString text =
      known.isNull() ? contentAtRange(path_, chapter.offset, chapter.length) : known;
  return decoded_.emplace_back(chapter.offset, text).second;
}

// --- The cache ---

void ZVTextObj::setRecord(int page) {
  if (std::exchange(record_, page) != page) saveToDisk();
}

/// Whole chapters only: the next opening goes on behind them.
void ZVTextObj::saveToDisk() const {
  if (cachePath_.isNull()) return;
  QCborArray chapters;
  for (const ZVTextChapter& chapter : chapters_) {
    if (chapter.offset < bytesDone_) chapters.append(toCbor(chapter));
  }
  if (files::replace(cachePath_, QCborValue(QCborArray{record_, chapters}).toCbor())) return;
  platform::logError(kModuleView, "cannot write " + cachePath_);
}

void ZVTextObj::loadFromDisk() {
  QCborParserError damage;
  const QByteArray bytes = files::read(cachePath_).value_or("");
  const QCborArray model = QCborValue::fromCbor(bytes, &damage).toArray();
  if (damage.error != QCborError::NoError) return;
  record_ = std::max(static_cast<int>(model[0].toInteger()), 0);
  for (const QCborValue stored : model[1].toArray()) {
    const auto chapter = chapterFrom(stored.toArray());
    if (!chapter || chapter->offset < bytesDone_ || chapter->offset >= fileSize_) return;
    const int pagesBefore = pageCount();
    chapters_.emplace_back(*chapter).absPageIndex = pagesBefore;
    bytesDone_ = chapter->offset + chapter->length;
  }
}

void ZVTextObj::removeFromDisk() {
  files::remove(std::exchange(cachePath_, {}));
}
