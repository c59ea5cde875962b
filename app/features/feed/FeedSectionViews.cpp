#include "app/features/feed/FeedSectionViews.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/model/ZelvarFeed.h"

// --- The header ---

ZVFeedListHeaderView::ZVFeedListHeaderView()
    : touchControl_(contentView()->add(std::make_shared<ui::Control>())),
      pulldownButton_(
          contentView()->add(std::make_shared<ui::Button>(ui::Image::named("index_more.png")))) {
  touchControl_->add(textLabel());
  pulldownButton_->setHitInsets({-16, 0, -26, 0});
  touchControl_->onTap([this](ui::Control&) {
    if (const auto delegate = feedHeaderDelegate_.lock()) delegate->didPressedHeaderView(*this);
  });
  pulldownButton_->onTap([this](ui::Control&) {
    const auto delegate = feedHeaderDelegate_.lock();
    if (delegate) delegate->didPressedPulldownButtonAtHeaderView(*this);
  });
}

void ZVFeedListHeaderView::setCurrentHeaderItem(const ListHeader& item) {
  ZVCollectionResuableHeaderView::setCurrentHeaderItem(item);
  const auto model = std::get<ListItem>(item).as<ZVFeedModel>();
  std::vector<ui::TextRun> title{{model->dayText(), ui::systemFont(15), Qt::black}};
  if (!model->sectionDesc().isEmpty()) {
    title.push_back({' ' + model->sectionDesc(), ui::systemFont(13), colors::detail});
  }
  textLabel()->setRuns(std::move(title));
  setShowSeparatorLine(model->isListStyle());
  pulldownButton_->setHidden(model->isListStyle());
}

/// Several entries of a day may read the same.
size_t ZVFeedListHeaderView::itemHash() const {
  const auto* const item = std::get_if<ListItem>(&currentHeaderItem());
  const auto model = item ? item->as<ZVFeedModel>() : nullptr;
  return model && model->feed() ? qHash(model->feed()->feedID())
                                : ZVCollectionResuableHeaderView::itemHash();
}

void ZVFeedListHeaderView::layout() {
  ZVCollectionResuableHeaderView::layout();
  textLabel()->setFrame(bounds().adjusted(15, 6, -36, 0));
  pulldownButton_->setFrame(QRectF(width() - 38, 0, 30, height()));
  touchControl_->setFrame(QRectF(0, 0, pulldownButton_->frame().left() - 16, height()));
}

// --- The footers ---

ZVFeedListFooterSplitView::ZVFeedListFooterSplitView()
    : whiteBlockView_(contentView()->add(std::make_shared<ui::View>())) {
  setBackgroundColor(colors::gap);
  whiteBlockView_->setBackgroundColor(Qt::white);
}

void ZVFeedListFooterSplitView::layout() {
  CollectionCell::layout();
  whiteBlockView_->setFrame(bounds().adjusted(0, 0, 0, -kBandHeight));
}

ZVFeedListFooterView::ZVFeedListFooterView()
    : row_(contentView()->add(std::make_shared<ui::Button>())),
      textLabel_(row_->add(
          std::make_shared<ui::Label>("查看全部", ui::systemFont(14), QColor(64, 154, 242)))),
      arrowView_(row_->add(std::make_shared<ui::ImageView>(ui::Image::named("index_right")))),
      lineView_(row_->add(std::make_shared<ui::View>())) {
  row_->setBackgroundImage(ui::Image::ofColor(colors::pressedTile), ui::ButtonState::highlighted);
  row_->onTap([this](ui::Control&) {
    const auto delegate = delegate_.lock();
    if (delegate && indexPath().isValid()) delegate->didTouchMoreItemAtIndexPath(indexPath());
  });
  arrowView_->setContentMode(ui::ContentMode::center);
  lineView_->setBackgroundColor(colors::listLine);
}

void ZVFeedListFooterView::setBadgeNumber(uint64_t number) {
  textLabel_->setText(number < 100 ? QString("查看全部(%1)").arg(number) : "查看全部(+99)");
  setNeedsLayout();
}

void ZVFeedListFooterView::layout() {
  ZVFeedListFooterSplitView::layout();
  constexpr double kLeft = 60;
  constexpr double kGap = 5;
  row_->setFrame(QRectF(0, 0, width(), kRowHeight));
  textLabel_->setFrame(QRectF(kLeft, 0, textLabel_->intrinsicSize().width(), kRowHeight));
  arrowView_->setFrame(QRectF(textLabel_->frame().right() + kGap, 0,
                              arrowView_->image().size().width(), kRowHeight));
  lineView_->setFrame(QRectF(kLeft - kGap, 0, width() - kLeft + kGap, ui::Screen::main().pixel()));
}
