#pragma once

#include "platform/ui/lists/ScrollView.h"

class SaveContentOffsetUtilsDelegate {
 public:
  virtual ~SaveContentOffsetUtilsDelegate() = default;
  /// The view is null when it has gone meanwhile.
  virtual void scrollViewDidRestoreContentOffset(ui::ScrollView*, bool /*success*/) {}
};

/// Saves the scroll position of one document whenever it comes to rest, and restores it when the
/// document is opened again, waiting up to three seconds for its layout. Hold it by a shared
/// pointer; make it the scroll view's delegate or forward the three events. Main thread.
class SaveContentOffsetUtils final : public ui::Object, public ui::ScrollDelegate {
 public:
  explicit SaveContentOffsetUtils(const QString& url);

  ui::Weak<ui::ScrollView> scrollView;
  ui::Weak<SaveContentOffsetUtilsDelegate> delegate;
  bool doAnimation = false;

  /// The location without the app's home folder, which may lie elsewhere in the next run.
  const QString& urlKey() const { return urlKey_; }
  bool hasHistory() const { return hasHistory_; }

  /// Loads the saved position; false when there is none.
  bool queryContentOffset();
  void startRestoreContentOffset(bool notify);
  void saveContentOffset();

  void didEndDragging(ui::ScrollView&, bool decelerates) override;
  void didEndDecelerating(ui::ScrollView&) override;
  void didEndZooming(ui::ScrollView&, ui::View*, double scale) override;

 private:
  void trySetOffset(int attempt, bool notify);
  /// Later attempts accept content that differs more from the saved size.
  std::optional<QPointF> offsetFor(const ui::ScrollView& view, int attempt) const;

  const QString url_;
  const QString urlKey_;
  QSizeF expectSize_{0, 0};
  QPointF expectOffset_;
  double currentZoomScale_ = 1;
  bool saveWhenEndDecelerating_ = false;
  bool hasHistory_ = false;
};
