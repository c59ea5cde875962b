#pragma once

#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextView.h"

/// The page on which the remark on a clipped article is written. It is saved, without white space
/// at its ends, whenever the page goes or another one covers it, unless the user gives it up. Main
/// thread.
class ZVNoteRemarkViewController final : public ui::ViewController, public ui::TextViewDelegate {
 public:
  explicit ZVNoteRemarkViewController(std::shared_ptr<ZelvarNoteWrapper> article);

  /// The white, outlined box that holds a remark, here and on the article's page.
  static ui::ViewPtr addRemarkBox(ui::View& page, double height);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  void didChange(ui::TextView&) override;
  void cancel();
  void keepDraft();

  const std::shared_ptr<ZelvarNoteWrapper> article_;
  const std::shared_ptr<ui::TextView> content_;
  bool isCancelled_ = false;
  platform::DelayedCalls calls_;
  platform::Observer observer_;
};
