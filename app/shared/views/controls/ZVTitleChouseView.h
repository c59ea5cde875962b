#pragma once

#include <any>
#include <vector>

#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/ViewController.h"

class ZVTCButton;
class ZVTitleChouseView;

/// One entry of the chooser.
struct ZVTCbject {
  QString text;
  int64_t type = 0;  // the caller's code for the choice
  bool selected = false;
  bool enable = true;
  std::any dataObject = {};  // the caller's
  int64_t section = 0;       // its group; set by the chooser
  std::weak_ptr<ZVTCButton> button = {};
};
using ZVTCbjectPtr = std::shared_ptr<ZVTCbject>;

class ZVTitleChouseViewDelegate {
 public:
  virtual ~ZVTitleChouseViewDelegate() = default;
  /// Null when the user touched beside the entries.
  virtual void willDismissWithSelectedObject(ZVTitleChouseView&, const ZVTCbjectPtr&) {}
};

/// A row of the chooser, with a check mark while it is selected.
class ZVTCButton final : public ui::Button {
 public:
  explicit ZVTCButton(ZVTCbjectPtr object);

  const ZVTCbjectPtr obj;
  void setSelected(bool selected) override;
  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> iconImageView_;
};

/// A list that slides down from under the navigation bar and dims the screen below: groups of
/// entries, of which one each is chosen. Lives for one showing. Main thread.
class ZVTitleChouseView final : public ui::View, public ui::Popup {
 public:
  using Groups = std::vector<std::vector<ZVTCbjectPtr>>;

  /// The page is the delegate when it derives from ZVTitleChouseViewDelegate.
  static std::shared_ptr<ZVTitleChouseView> showInViewController(ui::ViewController& page,
                                                                 Groups dataList);
  ZVTitleChouseView(ui::ViewController& page, Groups dataList);

  const Groups& listItems() const { return listItems_; }
  void clouse() { clouseWithAnimted(true); }
  void clouseWithAnimted(bool animated);

  void touchesBegan(const ui::Touch&) override {}
  void touchesMoved(const ui::Touch&) override {}
  void touchesEnded(const ui::Touch&) override { itemButtonAction(nullptr); }
  void dismissPopup() override { itemButtonAction(nullptr); }

 private:
  void showInVC(ui::ViewController& page);
  double addRow(const ZVTCbjectPtr& object, double y);
  double addSeparator(double y);
  void itemButtonAction(ZVTCButton* sender);
  void setRaised(bool raised);

  const Groups listItems_;
  const ui::ViewPtr contentView_;
  ui::Weak<ui::ViewController> page_;
  bool isClosing_ = false;
};
