#pragma once

#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextField.h"

namespace ui {

class SearchBar;
class SearchController;

class SearchBarDelegate {
 public:
  virtual ~SearchBarDelegate() = default;
  virtual bool shouldBeginEditing(SearchBar&) { return true; }
  virtual void didBeginEditing(SearchBar&) {}
  virtual void searchPressed(SearchBar&) {}
};

/// A rounded field with a glass, and a cancel button when wanted.
class SearchBar : public View, public TextFieldDelegate {
 public:
  SearchBar();

  const QString& text() const { return field_->text(); }
  /// Also tells of the change, unlike a field.
  void setText(const QString& text);
  void setPlaceholder(const QString& text);
  void setShowsCancel(bool shows);
  void setDelegate(Weak<SearchBarDelegate> delegate) { delegate_ = delegate; }
  TextField& field() { return *field_; }
  void setChanged(std::function<void()> changed) { changed_ = std::move(changed); }
  void setCancelled(std::function<void()> cancelled) { cancelled_ = std::move(cancelled); }

  void layout() override;
  QSizeF intrinsicSize() const override { return {-1, 44}; }

 private:
  bool shouldBeginEditing(TextField&) override;
  void didBeginEditing(TextField&) override;
  void returnPressed(TextField&) override;
  void tell();

  std::shared_ptr<TextField> field_;
  std::shared_ptr<Button> cancel_;
  Weak<SearchBarDelegate> delegate_;
  std::function<void()> changed_;
  std::function<void()> cancelled_;
  bool showsCancel_ = false;
};

class SearchUpdater {
 public:
  virtual ~SearchUpdater() = default;
  /// Every change of the text, also by code, and the empty text when it opens.
  virtual void updateSearchResults(SearchController&) = 0;
};

class SearchControllerDelegate {
 public:
  virtual ~SearchControllerDelegate() = default;
  virtual void didPresentSearch(SearchController&) {}
  virtual void willDismissSearch(SearchController&) {}
  virtual void didDismissSearch(SearchController&) {}
};

/// Lies over the page that presents it: the search bar where the navigation bar was, the results
/// page below.
class SearchController : public ViewController {
 public:
  explicit SearchController(PagePtr results);

  SearchBar& searchBar() { return *bar_; }
  bool isActive() const { return presenting() != nullptr && !isBeingDismissed(); }
  /// No closes it.
  void setActive(bool active);
  void setUpdater(Weak<SearchUpdater> updater) { updater_ = updater; }
  void setDelegate(Weak<SearchControllerDelegate> delegate) { delegate_ = delegate; }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;

 protected:
  void animatePresentation(bool in, Finished finished) override;

 private:
  void update();

  PagePtr results_;
  std::shared_ptr<SearchBar> bar_;
  ViewPtr backdrop_;
  Weak<SearchUpdater> updater_;
  Weak<SearchControllerDelegate> delegate_;
};

}  // namespace ui
