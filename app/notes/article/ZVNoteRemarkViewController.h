#pragma once

#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextView.h"

/// The page on which the remark on a clipped article is written. Main thread.
class ZVNoteRemarkViewController final : public ui::ViewController {
 public:
  /// Gets the text without white space at its ends; not called after a cancel.
  using FinishBlock = std::function<void(const QString& remark)>;

  ZVNoteRemarkViewController(QString markString, FinishBlock finishBlock);

  /// The white, outlined box that holds a remark, here and on the article's page.
  static ui::ViewPtr addRemarkBox(ui::View& page, double height);

  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;

 private:
  const QString markString_;
  const FinishBlock finishBlock_;
  const std::shared_ptr<ui::TextView> content_;
  bool isCancelled_ = false;
};
