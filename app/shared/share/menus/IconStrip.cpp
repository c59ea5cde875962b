#include "app/shared/share/menus/IconStrip.h"

#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr char kCell[] = "IconCell";

class IconCell final : public ui::CollectionCell {
 public:
  explicit IconCell(const IconStrip::Style& style)
      : labelFrame_(style.labelFrame),
        iconImageView_(contentView()->add(std::make_shared<ui::ImageView>())),
        nameLabal_(contentView()->add(
            std::make_shared<ui::Label>(QString(), ui::systemFont(11), style.labelColor))) {
    iconImageView_->setFrame(style.iconFrame);
    iconImageView_->setContentMode(ui::ContentMode::center);
    iconImageView_->setBackgroundColor(Qt::white);
    iconImageView_->setCornerRadius(13);
    nameLabal_->setAlignment(Qt::AlignHCenter);
    nameLabal_->setLines(2);
  }

  void show(const IconStrip::Icon& icon) {
    iconImageView_->setImage(ui::Image::named(icon.picture));
    nameLabal_->setText(icon.label);
    const double height = nameLabal_->sizeThatFits(labelFrame_.size()).height();
    nameLabal_->setFrame(QRectF(labelFrame_.topLeft(), QSizeF(labelFrame_.width(), height)));
  }

 private:
  void lookChanged(bool) override { iconImageView_->setAlpha(isHighlighted() ? 0.5 : 1); }

  const QRectF labelFrame_;
  const std::shared_ptr<ui::ImageView> iconImageView_;
  const std::shared_ptr<ui::Label> nameLabal_;
};

ui::LayoutPtr makeLayout(const IconStrip::Style& style) {
  const auto layout = std::make_shared<ui::FlowLayout>();
  layout->setScrollsSideways(true);
  layout->setItemSize(style.itemSize);
  layout->setLineSpacing(style.gap);
  layout->setSectionInset(style.insets);
  return layout;
}

}  // namespace

IconStrip::IconStrip(const Style& style, double panelWidth, double y, double height)
    : CollectionView(makeLayout(style),
                     {(panelWidth - stripWidth()) / 2, y, stripWidth(), height}) {
  setResizing(ui::kFlexibleLeft | ui::kFlexibleRight);
  setBackgroundColor(Qt::transparent);
  setShowsIndicators(false);
  registerCell(kCell, [style] { return std::make_shared<IconCell>(style); });
  setDataSource(this);
  setDelegate(this);
}

double IconStrip::stripWidth() {
  const QSizeF screen = ui::Screen::main().size();
  return std::min(screen.width(), screen.height());
}

void IconStrip::setIcons(std::vector<Icon> icons) {
  icons_ = std::move(icons);
  reload();
}

int IconStrip::numberOfItemsInSection(CollectionView&, int) {
  return static_cast<int>(icons_.size());
}

ui::CellPtr IconStrip::cellForItemAtIndexPath(CollectionView&, ui::IndexPath path) {
  const auto cell = dequeue<IconCell>(kCell);
  cell->show(icons_.at(path.item));
  return cell;
}

void IconStrip::didSelectItemAtIndexPath(CollectionView&, ui::IndexPath path) {
  const auto tapped = icons_.at(path.item).tapped;  // it may replace the icons
  tapped();
}
