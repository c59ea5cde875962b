#pragma once

#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextView.h"

/// The page on which the remark on a clipped article is written. Main thread.
class ZVNoteRemarkViewController final : public ui::ViewController, public ui::TextViewDelegate {
 public:
  /// Gets the text without white space at its ends.
  using RemarkBlock = std::function<void(const QString& remark)>;

  /// The one is called now and then with what is being typed, and after a cancel with the text from
  /// before; the other at the end, but not after a cancel.
  ZVNoteRemarkViewController(QString markString, RemarkBlock typedBlock, RemarkBlock finishBlock);

  /// The white, outlined box that holds a remark, here and on the article's page.
  static ui::ViewPtr addRemarkBox(ui::View& page, double height);

  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;

 private:
  void didChange(ui::TextView&) override;

  const QString markString_;
  const RemarkBlock typedBlock_;
  const RemarkBlock finishBlock_;
  const std::shared_ptr<ui::TextView> content_;
  bool isCancelled_ = false;
  platform::DelayedCalls calls_;
};
