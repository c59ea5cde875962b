#pragma once

#include <functional>

#include "platform/ui/Object.h"
#include "platform/ui/view/Image.h"
#include "platform/ui/view/View.h"

namespace ui {

class Button;

/// One entry of a tool bar or navigation bar: text, picture, any view, or space. Main thread.
class BarItem : public Object {
 public:
  using Action = std::function<void(BarItem&)>;

  static std::shared_ptr<BarItem> text(const QString& title, Action action = {});
  static std::shared_ptr<BarItem> image(const Image& image, Action action = {});
  static std::shared_ptr<BarItem> custom(ViewPtr view);
  static std::shared_ptr<BarItem> fixedSpace(double width = 0);
  static std::shared_ptr<BarItem> flexibleSpace();

  const QString& title() const { return title_; }
  void setTitle(const QString& title) { change(title_, title); }
  /// Takes over while it is selected.
  void setSelectedTitle(const QString& title) { change(selectedTitle_, title); }
  const Image& image() const { return image_; }
  const ViewPtr& customView() const { return custom_; }
  bool isSpace() const { return space_; }
  bool isFlexible() const { return flexible_; }
  /// 0 for its natural width; spaces may be negative.
  double width() const { return width_; }
  bool isEnabled() const { return enabled_; }
  void setEnabled(bool enabled);
  /// Of a custom button, else its own.
  bool isSelected() const;
  void setSelected(bool selected);
  void setTintColor(const QColor& color) { change(tint_, color); }
  void setBold(bool bold) { bold_ = bold; }

  /// What the bar shows for it; made once.
  ViewPtr view();
  double naturalWidth();

 private:
  template <class T>
  void change(T& field, const T& value) {
    field = value;
    refresh();
  }
  void refresh();

  QString title_;
  QString selectedTitle_;
  Image image_;
  ViewPtr custom_;
  std::shared_ptr<Button> button_;
  Action action_;
  QColor tint_;
  double width_ = 0;
  bool space_ = false;
  bool flexible_ = false;
  bool enabled_ = true;
  bool selected_ = false;
  bool bold_ = false;
};

using BarItems = std::vector<std::shared_ptr<BarItem>>;

}  // namespace ui
