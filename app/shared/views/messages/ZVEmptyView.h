#pragma once

#include "platform/ui/view/Label.h"

/// What a screen shows in the place of a list without entries: a picture and a short text, in the
/// middle of a view as large as the screen. Main thread.
class ZVEmptyView final : public ui::View {
 public:
  using Ptr = std::shared_ptr<ZVEmptyView>;

  /// The usual one. Touches go through to the list below.
  static Ptr initWithEmptyImage(const ui::Image& image, const QString& text, const QString& detail);
  static Ptr initWithEmptyImage(const ui::Image& image);
  static Ptr initWithEmptyIcon(const ui::Image& icon, const QString& text, const QString& detail);
  /// The offset moves it up.
  static Ptr initWithEmptyText(const QString& text, const ui::Image& icon = {}, double offsetY = 0);
  /// A sentence with a link in it.
  static Ptr initWithFullText(const QString& text, const ui::Image& icon, const QString& clickText,
                              std::function<void()> clicked);

  ZVEmptyView();

  /// Null where the layout has no such line.
  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  const std::shared_ptr<ui::Label>& detailTextLabel() const { return detailTextLabel_; }

  void layout() override;

 private:
  struct Line;

  void addImage(const ui::Image& image, QSizeF size);
  std::shared_ptr<ui::Label> addLine(const QString& text, const Line& line);
  void setBlock(QSizeF size, double up = 0);

  const ui::ViewPtr block_;
  double up_ = 0;
  std::shared_ptr<ui::Label> textLabel_;
  std::shared_ptr<ui::Label> detailTextLabel_;
};
