#include "app/shared/views/bars/PathRow.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr QMarginsF kAboveAndBelow(0, 7, 0, 7);  // as far as the edges of the bar
constexpr int kStaysCentered = ui::kFlexibleTop | ui::kFlexibleBottom;

/// Lets the button inside it take touches over the whole height of the bar.
class PathField final : public ui::View {
 public:
  using View::View;
  bool contains(QPointF point) const override {
    return bounds().marginsAdded(kAboveAndBelow).contains(point);
  }
};

}  // namespace

std::shared_ptr<ui::Button> PathRow::makeTextButton(const QString& title, double fontSize) {
  const auto button = std::make_shared<ui::Button>(title);
  button->setFont(ui::systemFont(fontSize));
  button->setTitleColor(colors::button);
  button->setTitleColor(colors::faint, ui::ButtonState::disabled);
  button->setResizing(ui::kFills);
  return button;
}

PathRow::PathRow(ui::View& bar, const QString& actionTitle, double gap)
    : pathBgView(bar.add(std::make_shared<PathField>(bar.bounds().adjusted(10, 7, -115, -7)))),
      arrowView(
          pathBgView->add(std::make_shared<ui::ImageView>(ui::Image::named("listview_ic_index")))),
      leftButton(pathBgView->add(makeTextButton({}, 16))),
      actionButton(bar.add(std::make_shared<ZVUploadCountButton>())) {
  const QRectF field = pathBgView->frame();
  pathBgView->setBorder(ui::Screen::main().pixel(), colors::faint);
  pathBgView->setCornerRadius(5);
  pathBgView->setResizing(ui::kFlexibleWidth | kStaysCentered);

  arrowView->setCenter({field.width() - arrowView->width() / 2 - 10, field.height() / 2});
  arrowView->setResizing(ui::kFlexibleLeft | kStaysCentered);

  leftButton->setFrame({10, 0, field.width() - 10 - 2 * arrowView->width(), field.height()});
  leftButton->setHitInsets(-kAboveAndBelow);
  leftButton->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  leftButton->titleLabel()->setTruncation(ui::Truncation::middle);

  actionButton->setFrame({field.right() + gap, field.top(), 100, field.height()});
  actionButton->setResizing(ui::kFlexibleLeft);
  actionButton->setHitInsets(-kAboveAndBelow);
  actionButton->setTitle(actionTitle);
  actionButton->setTitleColor(Qt::white);
  actionButton->setFont(ui::systemFont(16));
  for (const auto& [state, name] : {std::pair(ui::ButtonState::normal, "btn_blue"),
                                    std::pair(ui::ButtonState::disabled, "btn_blue_disable"),
                                    std::pair(ui::ButtonState::highlighted, "btn_blue_pressed")}) {
    actionButton->setBackgroundImage(autoResizableImage(ui::Image::named(name)), state);
  }
}
