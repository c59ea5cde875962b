#pragma once

#include "app/features/notes/toolbar/ZVTextViewToolbarOverlap.h"
#include "platform/ui/view/ImageView.h"

class ZVRichTextViewToolbar;

class ZVRichTextViewToolbarDelegate {
 public:
  virtual ~ZVRichTextViewToolbarDelegate() = default;
  virtual void didSelectItem(ZVRichTextViewToolbar& toolbar, ZVEditorItemType type) = 0;
};

/// The editor's formatting bar: four buttons that open a menu each, and one that puts the keyboard
/// away. A tap marks nothing; the marks follow the styles of the selection. Main thread.
class ZVRichTextViewToolbar final : public ui::ImageView {
 public:
  ZVRichTextViewToolbar();
  ~ZVRichTextViewToolbar() override;

  void setDelegate(ui::Weak<ZVRichTextViewToolbarDelegate> delegate) { delegate_ = delegate; }
  void updateStateWithStyles(const QStringList& styles);
  void updateStateWithAttributes(const QTextCharFormat& attributes);
  /// Closes the open menu.
  void resignEditingstatus() { overlap_->removeContentView(); }

 private:
  std::shared_ptr<ui::Button> addBarButton(const QString& picture, double x);
  void addMenu(const QString& picture, double x, const std::vector<ZVEditorItemType>& types);
  void itemAction(ZVEditorItemType type, bool isSelected);

  ui::Weak<ZVRichTextViewToolbarDelegate> delegate_;
  const std::shared_ptr<ZVTextViewToolbarOverlap> overlap_;
  /// Of all menus.
  ZVTextViewToolbarOverlap::Items items_;
  /// The next styles may still name the underline that was just switched off.
  bool shouldDisableUnderline_ = false;
};
