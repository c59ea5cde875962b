#pragma once

#include <QString>

#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/view/Image.h"

namespace ui {

class Button;
class ImageView;
class Label;

enum class TableCellStyle {
  plain,
  subtitle,  // a second, smaller line
  value,     // grey text at the right
};
enum class Accessory { none, arrow, check };

/// One row of a table: picture, text and detail at their usual places; other content goes into
/// contentView().
class TableCell : public CollectionCell {
 public:
  explicit TableCell(TableCellStyle style = TableCellStyle::plain);

  const std::shared_ptr<Label>& textLabel() const { return text_; }
  const std::shared_ptr<Label>& detailLabel() const { return detail_; }
  const std::shared_ptr<ImageView>& imageView() const { return image_; }
  void setAccessory(Accessory accessory);
  /// A view at the right end, in the place of the arrow.
  void setAccessoryView(ViewPtr view);
  const ViewPtr& accessoryView() const { return accessory_; }
  /// Whether the row turns grey while it is pressed or selected.
  void setShowsSelection(bool shows);
  /// Where the line below begins; negative for none. Below the last row of a section it has the
  /// full width.
  void setSeparatorInset(double inset) { repaint(separatorInset_, inset); }

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  friend class TableView;
  void setAction(const QString& title, std::function<void()> run);
  void showAction(double width, bool animated);
  void showDeleteMark(bool shows, std::function<void()> tapped, bool animated);

  TableCellStyle style_;
  std::shared_ptr<Label> text_;
  std::shared_ptr<Label> detail_;
  std::shared_ptr<ImageView> image_;
  ViewPtr accessory_;
  std::shared_ptr<Button> action_;
  std::shared_ptr<Button> deleteMark_;
  double actionWidth_ = 0;
  double separatorInset_ = 15;
};

}  // namespace ui
