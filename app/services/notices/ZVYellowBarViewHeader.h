#pragma once

#include "app/services/notices/ZVYellowBarManager.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/view/View.h"

namespace ui {
class Button;
class ImageView;
class Label;
}  // namespace ui

/// The page that shows a notice bar.
class ZVYellowBarHost {
 public:
  virtual ~ZVYellowBarHost() = default;
  /// The notice is done with: take the bar down.
  virtual void unSetupYellowBar() {}
  /// Push a web page with this default title, without the tab bar.
  virtual void showActivityPage(const QString& /*title*/, const platform::Url&) {}
};

/// The yellow bar above a list: an activity's banner that opens its page, or a plain notice. Both
/// have a close button. Main thread.
class ZVYellowBarViewHeader final : public ui::View {
 public:
  explicit ZVYellowBarViewHeader(const QRectF& frame = {});

  const ZVYellowBarObjPtr& yellowBarObj() const { return yellowBarObj_; }
  void setYellowBarObj(ZVYellowBarObjPtr notice);
  void setCallBackViewController(ui::Weak<ZVYellowBarHost> host) { host_ = std::move(host); }

  void layout() override;

 private:
  void tapGestureAction();
  void close();

  const std::shared_ptr<ui::ImageView> ybImageView_;
  const std::shared_ptr<ui::Label> contentLabel_;
  const std::shared_ptr<ui::ImageView> iconImageView_;
  /// Says that a tap leads to a page.
  const std::shared_ptr<ui::ImageView> arrowView_;
  const std::shared_ptr<ui::Button> deleteButton_;
  ZVYellowBarObjPtr yellowBarObj_;
  ui::Weak<ZVYellowBarHost> host_;
};
