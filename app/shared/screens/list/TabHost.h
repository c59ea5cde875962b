#pragma once

class XKActivityIndicatorView;

/// The height of a tab host's segment bar.
inline constexpr double kSegmentViewHeight = 44;

/// A page whose children are lists behind a segment bar. It owns the navigation bar, edit mode and
/// the title's spinner; a list finds it as its parent(). Main thread.
class TabHost {
 public:
  virtual ~TabHost() = default;

  virtual bool isEditing() const = 0;
  /// Changes its own state first, and then that of the current list.
  virtual void setEditing(bool editing) = 0;
  /// Updates its select-all button; true when all items of the current list are selected.
  virtual bool checkAllCheckedAndLeftBarTitle() = 0;
  virtual XKActivityIndicatorView* titleLoadingView() const = 0;
  /// A notice bar of this height lies above the segment bar; 0 when it has gone.
  virtual void setNoticeBarHeight(double height) = 0;
};
