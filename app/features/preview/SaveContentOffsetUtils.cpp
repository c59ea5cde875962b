#include "app/features/preview/SaveContentOffsetUtils.h"

#include "app/common/LogModules.h"
#include "app/features/preview/OffsetDBManager.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"

namespace {

constexpr int kLastAttempt = 5;
/// After the attempt with this number.
constexpr double kRetrySeconds[kLastAttempt] = {0.1, 0.2, 0.4, 0.8, 1.6};
constexpr double kShortest = 0.99f;
constexpr double kLongest = 1.01f;

QString keyOf(QString url) {
  const QString home = platform::rootFolder() + "/home";
  return url.startsWith(home) ? url.remove(home) : url;
}

/// The same share of the new length, as far as the visible part stays inside the content.
double scaledOffset(double offset, double oldLength, double length, double visible) {
  return std::max(std::min(offset / oldLength * length, length - visible), 0.0);
}

}  // namespace

SaveContentOffsetUtils::SaveContentOffsetUtils(const QString& url)
    : url_(url), urlKey_(keyOf(url)) {}

bool SaveContentOffsetUtils::queryContentOffset() {
  const auto saved = OffsetDBManager::sharedInstance()->getObjectForKey(urlKey_);
  if (!saved) return false;
  expectSize_ = saved->contentSize;
  expectOffset_ = saved->contentOffset;
  return true;
}

void SaveContentOffsetUtils::saveContentOffset() {
  const auto view = scrollView.lock();
  if (!view) return;
  ZVFileContentOffsetObject record;
  record.key = urlKey_;
  record.contentSize = expectSize_ = view->contentSize();
  record.contentOffset = expectOffset_ = view->offset();
  record.scale = static_cast<float>(currentZoomScale_);
  OffsetDBManager::sharedInstance()->storeObject(record, urlKey_);
  hasHistory_ = true;
}

void SaveContentOffsetUtils::didEndDragging(ui::ScrollView&, bool decelerates) {
  saveWhenEndDecelerating_ = decelerates;
  if (!decelerates) saveContentOffset();
}

void SaveContentOffsetUtils::didEndDecelerating(ui::ScrollView&) {
  if (saveWhenEndDecelerating_) saveContentOffset();
}

void SaveContentOffsetUtils::didEndZooming(ui::ScrollView&, ui::View*, double scale) {
  currentZoomScale_ *= scale;
  saveContentOffset();
}

void SaveContentOffsetUtils::startRestoreContentOffset(bool notify) {
  trySetOffset(1, notify);
}

void SaveContentOffsetUtils::trySetOffset(int attempt, bool notify) {
  const auto view = scrollView.lock();
  const auto offset = view ? offsetFor(*view, attempt) : std::nullopt;
  if (offset) {
    view->setOffset(*offset, doAnimation);
  } else if (attempt < kLastAttempt) {
    platform::Queue::main().after(
        kRetrySeconds[attempt],
        [self = ui::strong(this), attempt, notify] { self->trySetOffset(attempt + 1, notify); });
    return;
  } else {
    platform::logError(kModuleView, "Error: failed to restore offset for " + url_);
  }
  const auto listener = notify ? delegate.lock() : nullptr;
  if (listener) listener->scrollViewDidRestoreContentOffset(view.get(), offset.has_value());
}

std::optional<QPointF> SaveContentOffsetUtils::offsetFor(const ui::ScrollView& view,
                                                         int attempt) const {
  const QSizeF size = view.contentSize();
  if (size == expectSize_) return expectOffset_;
  if (attempt < 2 || size.width() <= 0 || expectSize_.isEmpty()) return std::nullopt;
  const double length =
      (size.height() / size.width()) / (expectSize_.height() / expectSize_.width());
  if (length > kLongest && attempt == 2) return std::nullopt;
  if (length < kShortest && attempt < kLastAttempt) return std::nullopt;
  return QPointF(
      scaledOffset(expectOffset_.x(), expectSize_.width(), size.width(), view.width()),
      scaledOffset(expectOffset_.y(), expectSize_.height(), size.height(), view.height()));
}
