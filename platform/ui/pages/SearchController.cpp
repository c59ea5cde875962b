#include "platform/ui/pages/SearchController.h"

#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace ui {

// --- The bar ---

SearchBar::SearchBar()
    : field_(add(std::make_shared<TextField>())), cancel_(add(std::make_shared<Button>())) {
  setFrame(QRectF(0, 0, Screen::main().size().width(), 44));
  setBackgroundColor(Theme::groupedBackground);
  field_->setFont(systemFont(14));
  field_->setPlaceholder(QStringLiteral("搜索"));
  field_->setBackgroundColor(Qt::white);
  field_->setCornerRadius(5);
  field_->setInsets({0, 0, 8, 0});
  auto glass = std::make_shared<ImageView>(icon("search", 15, Theme::hintText));
  glass->setContentMode(ContentMode::center);
  glass->setFrame(QRectF(0, 0, 28, 28));
  field_->setLeftView(glass);
  field_->setClearButton(Showing::whileEditing);
  field_->setDelegate(this);
  field_->on(ControlEvent::editingChanged, [this](Control&) { tell(); });
  cancel_->setTitle(QStringLiteral("取消"));
  cancel_->onTap([this](Control&) {
    if (const auto cancelled = cancelled_) cancelled();
  });
}

void SearchBar::tell() {
  if (const auto changed = changed_) changed();
}

void SearchBar::setText(const QString& text) {
  if (text == this->text()) return;
  field_->setText(text);
  tell();
}
void SearchBar::setPlaceholder(const QString& text) {
  field_->setPlaceholder(text);
}

void SearchBar::setShowsCancel(bool shows) {
  showsCancel_ = shows;
  setNeedsLayout();
}

void SearchBar::layout() {
  const double cancel = cancel_->sizeThatFits({}).width() + 20;
  const double right = showsCancel_ ? cancel : 8;
  field_->setFrame(QRectF(8, height() - 36, width() - 8 - right, 28));
  cancel_->setFrame(QRectF(width() - (showsCancel_ ? cancel : 0), height() - 44, cancel, 44));
  cancel_->setAlpha(showsCancel_ ? 1 : 0);
}

bool SearchBar::shouldBeginEditing(TextField&) {
  const auto delegate = delegate_.lock();
  return !delegate || delegate->shouldBeginEditing(*this);
}
void SearchBar::didBeginEditing(TextField&) {
  if (const auto delegate = delegate_.lock()) delegate->didBeginEditing(*this);
}
void SearchBar::returnPressed(TextField&) {
  if (const auto delegate = delegate_.lock()) delegate->searchPressed(*this);
}

// --- The page ---

SearchController::SearchController(PagePtr results)
    : results_(std::move(results)), bar_(std::make_shared<SearchBar>()) {
  setPresentationStyle(PresentationStyle::overPage);
  bar_->setShowsCancel(true);
  bar_->setChanged(weakly([this] { update(); }));
  bar_->setCancelled(weakly([this] { setActive(false); }));
}

void SearchController::update() {
  if (!isActive()) return;
  if (const auto updater = updater_.lock()) updater->updateSearchResults(*this);
}

void SearchController::setActive(bool active) {
  if (active || !isActive()) return;
  view()->endEditing();
  leave(true);
}

void SearchController::viewDidLoad() {
  view()->setBackgroundColor(Theme::groupedBackground);
  backdrop_ = view()->add(std::make_shared<View>());
  backdrop_->setBackgroundColor(Theme::shared().navigationBar.background);
  bar_->setBackgroundColor(Qt::transparent);
  bar_->setTintColor(Theme::shared().navigationBar.tint);
  bar_->field().setTintColor(Theme::tint);
  addChild(results_);
  view()->add(results_->view());
  view()->add(bar_);
}

/// The bar takes the place of the navigation bar, which comes back for a page pushed from here. Its
/// field takes the keyboard at once: people type while the page still fades in.
void SearchController::viewWillAppear(bool animated) {
  if (isBeingPresented()) bar_->field().becomeFocus();
  NavigationController* navigation = presenting() ? presenting()->navigationController() : nullptr;
  if (navigation) navigation->setBarHidden(true, animated);
}

void SearchController::viewDidAppear(bool) {
  if (!isBeingPresented()) return;
  if (const auto delegate = delegate_.lock()) delegate->didPresentSearch(*this);
  update();
}

void SearchController::viewWillDisappear(bool animated) {
  view()->endEditing();
  NavigationController* navigation = presenting() ? presenting()->navigationController() : nullptr;
  if (navigation) navigation->setBarHidden(false, animated);
  const auto delegate = delegate_.lock();
  if (delegate && isBeingDismissed()) delegate->willDismissSearch(*this);
}

void SearchController::viewDidDisappear(bool) {
  const auto delegate = delegate_.lock();
  if (delegate && isBeingDismissed()) delegate->didDismissSearch(*this);
}

void SearchController::viewDidLayoutSubviews() {
  const double top = Screen::main().statusBarHeight() + 44;
  const QRectF area = view()->bounds();
  backdrop_->setFrame(QRectF(0, 0, area.width(), top));
  bar_->setFrame(QRectF(0, top - 44, area.width(), 44));
  results_->view()->setFrame(area.adjusted(0, top, 0, 0));
}

void SearchController::animatePresentation(bool in, Finished finished) {
  if (in) withoutAnimation([this] { view()->setAlpha(0); });
  animate(
      0.25, [&] { view()->setAlpha(in ? 1 : 0); }, std::move(finished));
}

}  // namespace ui
