#pragma once

#include "platform/ui/pages/ViewController.h"

class ZVSearchHistoryViewControllerDelegate {
 public:
  virtual ~ZVSearchHistoryViewControllerDelegate() = default;
  virtual void zvSearchHistoryViewControllerCellDidClicked(const QString& text) = 0;
  /// Before the user is asked to confirm.
  virtual void zvSearchHistoryViewControllerDidClickCleanHistory() = 0;
};

/// The signed-in user's last 30 search texts, the newest first: as many as fit in three rows of
/// buttons, and a button that clears them all. Main thread.
class ZVSearchHistoryViewController final : public ui::ViewController {
 public:
  explicit ZVSearchHistoryViewController(ui::Weak<ZVSearchHistoryViewControllerDelegate> delegate)
      : delegate_(delegate) {}

  static QStringList searchHistoryList();
  /// A text that the list holds moves to the front; an empty one is ignored.
  void addSearchHistory(const QString& text);
  void deleteSearchHistory(const QString& text);
  void clearSearchHistory() { store({}); }

  void viewDidLayoutSubviews() override;

 private:
  void store(const QStringList& list);
  void refreshSearchHistory();
  /// Gives the lower edge of the last row.
  double addEntryButtons(const QStringList& list);
  void addClearButton(double top);
  void clearAction();

  const ui::Weak<ZVSearchHistoryViewControllerDelegate> delegate_;
  QRectF prevViewBounds_;
};
