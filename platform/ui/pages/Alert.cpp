#include "platform/ui/pages/Alert.h"

#include <algorithm>

#include "base/Process.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace ui {
namespace {

constexpr double kAlertWidth = 270;
constexpr double kAlertButton = 44;
constexpr double kSheetButton = 57;
constexpr double kSheetEdge = 10;

struct OpenAlerts {
  std::vector<std::shared_ptr<Alert>> all;
};

std::vector<std::shared_ptr<Alert>>& openAlerts() {
  return base::shared<OpenAlerts>()->all;
}

}  // namespace

std::shared_ptr<Alert> Alert::make(const QString& title, const QString& message, AlertStyle style) {
  return std::make_shared<Alert>(title, message, style);
}

Alert::Alert(const QString& title, const QString& message, AlertStyle style)
    : message_(message), style_(style) {
  setTitle(title);
  setPresentationStyle(PresentationStyle::overFullScreen);
}

std::vector<std::shared_ptr<Alert>> Alert::open() {
  return openAlerts();
}

int Alert::addButton(const QString& title, AlertButton kind, std::function<void()> run) {
  choices_.push_back({title, kind, std::move(run), true, nullptr});
  return buttonCount() - 1;
}

std::shared_ptr<TextField> Alert::addTextField(const QString& placeholder, bool secure) {
  auto field = std::make_shared<TextField>();
  field->setFont(systemFont(14));
  field->setPlaceholder(placeholder);
  field->setSecure(secure);
  field->setInsets({6, 0, 6, 0});
  field->setBackgroundColor(Qt::white);
  field->setBorder(0.5, Theme::outline);
  field->setCornerRadius(4);
  field->setDelegate(this);
  fields_.push_back(field);
  return field;
}

int Alert::cancelIndex() const {
  for (int i = 0; i < buttonCount(); ++i) {
    if (choices_[i].kind == AlertButton::cancel) return i;
  }
  return -1;
}

void Alert::setButtonEnabled(int index, bool enabled) {
  if (index < 0 || index >= buttonCount()) return;
  choices_[index].enabled = enabled;
  if (choices_[index].button) choices_[index].button->setEnabled(enabled);
}

// --- Open and close ---

void Alert::show(ViewController* over) {
  if (open_) return;
  if (!over) {
    Window* window = Screen::main().keyWindow();
    over = window ? window->rootController().get() : nullptr;
  }
  if (!over) {
    if (gone_) gone_(cancelIndex());
    return;
  }
  open_ = true;
  openedAt_ = FrameClock::shared().now();
  openAlerts().push_back(std::static_pointer_cast<Alert>(shared_from_this()));
  over->present(strong(this), true);
}

double Alert::secondsOpen() const {
  return FrameClock::shared().now() - openedAt_;
}

void Alert::close(bool animated) {
  closeWith(cancelIndex(), false, animated);
}

void Alert::press(int index) {
  if (!open_ || index < 0 || index >= buttonCount() || !choices_[index].enabled) return;
  const auto self = strong(this);
  if (const auto pressed = pressed_) pressed(index);
  closeWith(index, true, true);
}

void Alert::returnPressed(TextField&) {
  const auto confirms = [](const Choice& choice) { return choice.kind != AlertButton::cancel; };
  press(static_cast<int>(std::ranges::find_if(choices_, confirms) - choices_.begin()));
}

void Alert::closeWith(int index, bool pressed, bool animated) {
  if (!std::exchange(open_, false)) return;
  const auto self = std::static_pointer_cast<Alert>(shared_from_this());
  std::erase(openAlerts(), self);
  if (isViewLoaded()) view()->endEditing();
  const auto tell = [self, index, pressed] {
    const auto run = pressed ? self->choices_[index].run : nullptr;
    const auto gone = self->gone_;
    for (Choice& choice : self->choices_) choice.run = nullptr;  // they may hold the alert
    if (run) run();
    if (gone) gone(index);
  };
  leave(animated, tell);
}

// --- Look ---

/// People expect the cancel button of an alert at the left of two, below more, and last in a sheet.
std::vector<int> Alert::shownOrder() const {
  std::vector<int> order;
  for (int i = 0; i < buttonCount(); ++i) {
    if (choices_[i].kind != AlertButton::cancel) order.push_back(i);
  }
  const int cancel = cancelIndex();
  if (cancel < 0) return order;
  const bool first = style_ == AlertStyle::alert && buttonCount() == 2;
  order.insert(first ? order.begin() : order.end(), cancel);
  return order;
}

void Alert::viewDidLoad() {
  view()->setBackgroundColor(Qt::transparent);
  shade_ = view()->add(std::make_shared<View>());
  shade_->setBackgroundColor(QColor(0, 0, 0, 100));
  build();
}

void Alert::build() {
  const bool isAlert = style_ == AlertStyle::alert;
  box_ = view()->add(std::make_shared<View>());
  box_->setBackgroundColor(Theme::barBackground);
  box_->setCornerRadius(isAlert ? 12 : 13);
  box_->setClips(true);
  if (!isAlert && cancelIndex() >= 0) {
    cancelBox_ = view()->add(std::make_shared<View>());
    cancelBox_->setBackgroundColor(Qt::white);
    cancelBox_->setCornerRadius(13);
    cancelBox_->setClips(true);
  }
  const auto text = [&](const QString& text, const QFont& font, const QColor& color) {
    auto label = box_->add(std::make_shared<Label>(text, font, color));
    label->setLines(0);
    label->setBalanced(true);
    label->setAlignment(Qt::AlignHCenter);
    return label;
  };
  titleLabel_ = text(title(), isAlert ? mediumFont(17) : mediumFont(13),
                     isAlert ? Theme::text : Theme::hintText);
  messageLabel_ = text(message_, systemFont(13), isAlert ? Theme::text : Theme::hintText);
  for (const auto& field : fields_) box_->add(field);
  for (int i = 0; i < buttonCount(); ++i) {
    Choice& choice = choices_[i];
    const bool isCancel = choice.kind == AlertButton::cancel;
    choice.button =
        std::make_shared<Button>(choice.title, weakly([this, i](Control&) { press(i); }));
    choice.button->setFont(isCancel ? mediumFont(isAlert ? 17 : 19)
                                    : systemFont(isAlert ? 17 : 19));
    choice.button->setTitleColor(choice.kind == AlertButton::destructive ? Theme::destructive
                                                                         : Theme::tint);
    choice.button->setBackgroundImage(Image::ofColor(Theme::pressed), ButtonState::highlighted);
    choice.button->setEnabled(choice.enabled);
    (isCancel && cancelBox_ ? cancelBox_ : box_)->add(choice.button);
    auto line = box_->add(std::make_shared<View>());
    line->setBackgroundColor(Theme::separator);
    line->setTakesTouches(false);
    lines_.push_back(line);
  }
}

void Alert::viewDidLayoutSubviews() {
  shade_->setFrame(view()->bounds());
  if (box_->transform().isIdentity()) {
    style_ == AlertStyle::alert ? arrangeAlert() : arrangeSheet();
  }
}

void Alert::arrangeAlert() {
  const double pixel = Screen::main().pixel();
  double y = 20;
  const auto place = [&](Label& label, double gap) {
    if (label.text().isEmpty()) return;
    const double height = label.sizeThatFits({kAlertWidth - 32, 0}).height();
    label.setFrame(QRectF(16, y, kAlertWidth - 32, height));
    y += height + gap;
  };
  place(*titleLabel_, 4);
  place(*messageLabel_, 4);
  for (const auto& field : fields_) {
    field->setFrame(QRectF(16, y + 8, kAlertWidth - 32, 28));
    y += 36;
  }
  y = std::ceil(y + 16);
  const std::vector<int> order = shownOrder();
  const bool sideBySide = order.size() == 2;
  for (size_t i = 0; i < order.size(); ++i) {
    const double half = kAlertWidth / 2;
    Button& button = *choices_[order[i]].button;
    if (sideBySide) {
      button.setFrame(QRectF(half * i, y, half, kAlertButton));
      lines_[i]->setFrame(i == 0 ? QRectF(0, y, kAlertWidth, pixel)
                                 : QRectF(half, y, pixel, kAlertButton));
    } else {
      button.setFrame(QRectF(0, y, kAlertWidth, kAlertButton));
      lines_[i]->setFrame(QRectF(0, y, kAlertWidth, pixel));
      y += kAlertButton;
    }
  }
  if (sideBySide) y += kAlertButton;
  const QRectF area = view()->bounds();
  // Leaves room for an input method's window.
  const double lift = fields_.empty() ? 0 : area.height() * 0.12;
  box_->setFrame(QRectF(std::round((area.width() - kAlertWidth) / 2),
                        std::round((area.height() - y) / 2 - lift), kAlertWidth, y));
}

void Alert::arrangeSheet() {
  const QRectF area = view()->bounds();
  const double width = area.width() - 2 * kSheetEdge;
  const double pixel = Screen::main().pixel();
  double y = 0;
  bool hasText = false;
  for (const auto& label : {titleLabel_, messageLabel_}) {
    if (label->text().isEmpty()) continue;
    const double height = label->sizeThatFits({width - 32, 0}).height();
    label->setFrame(QRectF(16, y + (hasText ? 6 : 14), width - 32, height));
    y += height + (hasText ? 6 : 14);
    hasText = true;
  }
  if (hasText) y = std::ceil(y + 14);
  double bottom = area.height() - kSheetEdge;
  size_t line = 0;
  for (const int index : shownOrder()) {
    Button& button = *choices_[index].button;
    if (choices_[index].kind == AlertButton::cancel) {
      cancelBox_->setFrame(QRectF(kSheetEdge, bottom - kSheetButton, width, kSheetButton));
      button.setFrame(QRectF(0, 0, width, kSheetButton));
      continue;
    }
    button.setFrame(QRectF(0, y, width, kSheetButton));
    lines_[line++]->setFrame(y > 0 ? QRectF(0, y, width, pixel) : QRectF());
    y += kSheetButton;
  }
  if (cancelBox_) bottom -= kSheetButton + 8;
  box_->setFrame(QRectF(kSheetEdge, bottom - y, width, y));
}

/// People type while it still comes in.
void Alert::viewWillAppear(bool) {
  if (!fields_.empty()) fields_.front()->becomeFocus();
}

/// The page below was dismissed with everything on it.
void Alert::viewDidDisappear(bool) {
  if (!std::exchange(open_, false)) return;
  const auto self = std::static_pointer_cast<Alert>(shared_from_this());
  std::erase(openAlerts(), self);
  if (const auto gone = gone_) gone(cancelIndex());
}

/// Beside a sheet means cancel.
void Alert::touchesEnded(const Touch& touch) {
  if (style_ == AlertStyle::sheet && cancelIndex() >= 0 &&
      !box_->bounds().contains(touch.in(box_.get()))) {
    press(cancelIndex());
  }
}

void Alert::animatePresentation(bool in, Finished finished) {
  view()->layoutNow();
  if (style_ == AlertStyle::sheet) {
    const double way = view()->height() - box_->frame().top();
    const auto below = QTransform::fromTranslate(0, way);
    const auto move = [&](const QTransform& to, double shade) {
      box_->setTransform(to);
      if (cancelBox_) cancelBox_->setTransform(to);
      shade_->setAlpha(shade);
    };
    if (in) withoutAnimation([&] { move(below, 0); });
    const Movement movement{.seconds = 0.3, .curve = in ? Curve::spring(1) : kEaseIn};
    return animate(
        movement, [&] { in ? move({}, 1) : move(below, 0); }, std::move(finished));
  }
  if (in) {
    withoutAnimation([&] {
      view()->setAlpha(0);
      box_->setTransform(QTransform::fromScale(1.15, 1.15));
    });
  }
  animate(
      Movement{.seconds = 0.22, .curve = kEaseOut},
      [&] {
        view()->setAlpha(in ? 1 : 0);
        if (in) box_->setTransform({});
      },
      std::move(finished));
}

}  // namespace ui
