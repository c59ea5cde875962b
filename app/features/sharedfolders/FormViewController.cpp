#include "app/features/sharedfolders/FormViewController.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr double kBannerHeight = 130;
constexpr double kPictureTop = 25;
constexpr double kTextHeight = 40;
constexpr double kNameRowHeight = 45;
constexpr double kNameMargin = 20;

}  // namespace

FormViewController::FormViewController(const QString& title)
    : TablePage(title, ui::TableStyle::plain, colors::gap) {}

void FormViewController::setBanner(const char* picture, const QString& text) {
  const double width = view()->width();
  const auto banner = std::make_shared<ui::View>(QRectF(0, 0, width, kBannerHeight));
  const auto image = banner->add(std::make_shared<ui::ImageView>(ui::Image::named(picture)));
  image->setCenter({width / 2, kPictureTop + image->height() / 2});
  const auto label =
      banner->add(std::make_shared<ui::Label>(text, ui::systemFont(17), colors::caption));
  label->setAlignment(Qt::AlignHCenter);
  label->setFrame({0, image->frame().bottom(), width, kTextHeight});
  tableView().setHeaderView(banner);
}

void FormViewController::setBarButton(const QString& title, std::function<void()> tapped) {
  navigationItem()->setRightItem(
      ui::BarItem::text(title, weakly([tapped](ui::BarItem&) { tapped(); })));
}

void NameFormViewController::viewDidLoad() {
  FormViewController::viewDidLoad();
  setBarButton(confirmTitle_, [this] { confirm(); });
  tableView().setRowHeight(kNameRowHeight);
  tableView().setShowsSeparators(false);
  row_->setFrame({0, 0, view()->width(), kNameRowHeight});
  row_->setShowsSelection(false);
  row_->add(textField);
  addTopLineWithColor(*row_);
  addBottomLineWithColor(*row_);
  textField->setFrame(row_->bounds().adjusted(kNameMargin, 0, -kNameMargin, 0));
  textField->setResizing(ui::kFills);
  textField->setFont(ui::systemFont(15));
  textField->setClearButton(ui::Showing::whileEditing);
  textField->setDelegate(this);
  textField->becomeFocus();
  textField->editor().press(ui::TextEditor::Key::selectAll, false);
}
