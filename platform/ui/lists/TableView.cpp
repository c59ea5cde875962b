#include "platform/ui/lists/TableView.h"

#include <algorithm>

#include "platform/ui/Calls.h"
#include "platform/ui/controls/Control.h"
#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Theme.h"

namespace ui {
namespace {

constexpr double kNone = 0.1;  // heights below are none
constexpr double kActionWidth = 74;

/// Recognises only drags to the left, or back to the right.
class SwipePan final : public PanGesture {
 public:
  bool follows(QPointF direction) const override {
    return std::abs(direction.x()) > std::abs(direction.y()) * 1.5;
  }
};

/// A section's title, or the view that the delegate gave.
class SectionView final : public CollectionCell {
 public:
  void show(const QString& title, ViewPtr view, bool grouped, bool isFooter) {
    // Another section may have taken the view over already.
    if (own_ && own_->parent() == this) own_->removeFromParent();
    own_ = std::move(view);
    label_->setText(own_ ? QString() : title);
    label_->setFont(grouped ? systemFont(13) : mediumFont(13));
    label_->setTextColor(Theme::hintText);
    label_->setLines(isFooter ? 0 : 1);
    setBackgroundColor(grouped || own_ ? QColor(Qt::transparent) : Theme::groupedBackground);
    if (own_) add(own_);
    setNeedsLayout();
  }
  size_t itemHash() const override { return own_ ? qHash(own_.get()) : CollectionCell::itemHash(); }
  void layout() override {
    CollectionCell::layout();
    label_->setFrame(bounds().adjusted(15, 0, -15, 0));
    if (own_) own_->setFrame(bounds());
  }

 private:
  std::shared_ptr<Label> label_ = contentView()->add(std::make_shared<Label>());
  ViewPtr own_;
};

}  // namespace

/// Speaks to the engine for a table.
class TableView::Adapter final : public CollectionDataSource, public CollectionDelegate {
 public:
  explicit Adapter(TableView& table) : table_(table) {}

  Weak<TableDataSource> source;
  Weak<TableDelegate> delegate;

  int numberOfSections(CollectionView&) override {
    const auto data = source.lock();
    return data ? data->numberOfSections(table_) : 0;
  }
  int numberOfItemsInSection(CollectionView&, int section) override {
    const auto data = source.lock();
    return data ? data->numberOfRowsInSection(table_, section) : 0;
  }
  CellPtr cellForItemAtIndexPath(CollectionView&, IndexPath path) override {
    const auto data = source.lock();
    const CellPtr cell = data ? Calls::current().cellForRow(*data, table_, path) : nullptr;
    if (auto* row = dynamic_cast<TableCell*>(cell.get())) {
      row->showAction(0, false);
      row->showDeleteMark(hasMark(path), marked(*row), false);
    }
    return cell;
  }
  /// Whether the row gets a mark for deleting: only rows that have an action do.
  bool hasMark(IndexPath path) {
    const auto own = table_.editing_ ? delegate.lock() : nullptr;
    return own && own->actionTitleForRowAtIndexPath(table_, path);
  }
  std::function<void()> marked(TableCell& row) {
    return table_.weakly([this, &row] { table_.openAction(row.indexPath(), kActionWidth, true); });
  }
  CellPtr viewForElement(CollectionView&, ElementKind kind, IndexPath path) override {
    const bool isHeader = kind == ElementKind::header;
    const auto view = table_.dequeue<SectionView>("section");
    const auto data = source.lock();
    const auto own = delegate.lock();
    ViewPtr given;
    if (own) {
      given = isHeader ? own->viewForHeaderInSection(table_, path.section)
                       : own->viewForFooterInSection(table_, path.section);
    }
    const QString title = !data      ? QString()
                          : isHeader ? data->titleForHeaderInSection(table_, path.section)
                                     : data->titleForFooterInSection(table_, path.section);
    view->show(title, given, table_.style_ == TableStyle::grouped, !isHeader);
    return view;
  }

  std::optional<QSizeF> sizeForItemAtIndexPath(CollectionView&, IndexPath path) override {
    const auto own = delegate.lock();
    const auto height = own ? own->heightForRowAtIndexPath(table_, path) : std::nullopt;
    if (!height) return {};
    return QSizeF(table_.width(), *height < kNone ? 0 : *height);
  }
  std::optional<QSizeF> headerSizeForSection(CollectionView&, int section) override {
    const auto own = delegate.lock();
    const auto height = own ? own->heightForHeaderInSection(table_, section) : std::nullopt;
    const auto data = source.lock();
    const bool titled = data && !data->titleForHeaderInSection(table_, section).isEmpty();
    const bool grouped = table_.style_ == TableStyle::grouped;
    const double usual = grouped ? (titled ? 36 : section == 0 ? 16 : 10) : (titled ? 26 : 0);
    return size(height.value_or(usual));
  }
  std::optional<QSizeF> footerSizeForSection(CollectionView&, int section) override {
    const auto own = delegate.lock();
    const auto height = own ? own->heightForFooterInSection(table_, section) : std::nullopt;
    const auto data = source.lock();
    const QString title = data ? data->titleForFooterInSection(table_, section) : QString();
    const double usual =
        title.isEmpty() ? 0 : measure(title, systemFont(13), table_.width() - 30).height() + 16;
    return size(height.value_or(usual));
  }
  QSizeF size(double height) const { return {table_.width(), height < kNone ? 0 : height}; }

  void didSelectItemAtIndexPath(CollectionView&, IndexPath path) override {
    if (const auto own = delegate.lock()) Calls::current().didSelectRow(*own, table_, path);
  }
  void willDisplayCell(CollectionView&, CollectionCell& cell, IndexPath path) override {
    if (const auto own = delegate.lock()) own->willDisplayCell(table_, cell, path);
  }

  void didScroll(ScrollView& view) override {
    tell([&](auto& own) { own.didScroll(view); });
  }
  void willBeginDragging(ScrollView& view) override {
    table_.closeAction(true);
    tell([&](auto& own) { own.willBeginDragging(view); });
  }
  void willEndDragging(ScrollView& view, QPointF velocity, QPointF& target) override {
    tell([&](auto& own) { own.willEndDragging(view, velocity, target); });
  }
  void didEndDragging(ScrollView& view, bool decelerates) override {
    tell([&](auto& own) { own.didEndDragging(view, decelerates); });
  }
  void didEndDecelerating(ScrollView& view) override {
    tell([&](auto& own) { own.didEndDecelerating(view); });
  }
  void didEndScrollAnimation(ScrollView& view) override {
    tell([&](auto& own) { own.didEndScrollAnimation(view); });
  }

 private:
  template <class Call>
  void tell(const Call& call) {
    if (const auto own = delegate.lock()) call(*own);
  }
  TableView& table_;
};

/// The letters at the right edge: a finger on them jumps to their section.
class TableView::Letters final : public Control {
 public:
  explicit Letters(TableView& table) : table_(table) {}
  QStringList titles;

  void paint(QPainter& painter, const QRectF& rect) override {
    const double line = lineHeight();
    double y = rect.center().y() - line * static_cast<double>(titles.size()) / 2;
    painter.setFont(mediumFont(11));
    painter.setPen(tintColor());
    for (const QString& title : titles) {
      painter.drawText(QRectF(0, y, rect.width(), line), Qt::AlignCenter, title);
      y += line;
    }
  }

 protected:
  bool beginTracking(const Touch& touch) override { return continueTracking(touch); }
  bool continueTracking(const Touch& touch) override {
    if (titles.isEmpty()) return false;
    const int count = static_cast<int>(titles.size());
    const double top = height() / 2 - lineHeight() * count / 2;
    const int index =
        std::clamp(static_cast<int>((touch.in(this).y() - top) / lineHeight()), 0, count - 1);
    table_.scrollTo({index, 0}, Position::top, false);
    // The pinned header covers the row there.
    const double header = table_.rows_->element(ElementKind::header, {index, 0})->frame.height();
    table_.scrollToRect(table_.frameOf({index, 0}).adjusted(0, -header, 0, 0), false);
    return true;
  }

 private:
  double lineHeight() const {
    return std::min(height() / std::max<double>(static_cast<double>(titles.size()), 1), 16.0);
  }
  TableView& table_;
};

TableView::TableView(TableStyle style, const QRectF& frame)
    : CollectionView(std::make_shared<FlowLayout>(), frame),
      adapter_(std::make_shared<Adapter>(*this)),
      rows_(std::static_pointer_cast<FlowLayout>(layoutPointer())),
      swipe_(std::make_shared<SwipePan>()),
      style_(style) {
  rows_->setItemSpacing(0);
  rows_->setLineSpacing(0);
  rows_->setPinsHeaders(style == TableStyle::plain);
  registerCell<SectionView>("section");
  setAlwaysBounceVertical(true);
  if (style == TableStyle::grouped) setBackgroundColor(Theme::groupedBackground);
  CollectionView::setDataSource(std::shared_ptr<CollectionDataSource>(adapter_));
  CollectionView::setDelegate(std::shared_ptr<CollectionDelegate>(adapter_));
  swipe_->setDelegate(this);
  swipe_->addTarget([this](Gesture&) { swiped(); });
  addGesture(swipe_);
}

TableView::~TableView() = default;

/// The letters lie beside the table, in its parent, and must not stay behind there.
void TableView::willMoveToParent(View* parent) {
  CollectionView::willMoveToParent(parent);
  if (!letters_ || parent == this->parent()) return;
  letters_->removeFromParent();
  setNeedsLayout();
}

void TableView::setHidden(bool hidden) {
  CollectionView::setHidden(hidden);
  if (letters_) letters_->setHidden(hidden || letters_->titles.isEmpty());
}

void TableView::setDataSource(Weak<TableDataSource> source) {
  adapter_->source = source;
  reload();
}
void TableView::setDelegate(Weak<TableDelegate> delegate) {
  adapter_->delegate = delegate;
  rows_->invalidate();
}

void TableView::setHeaderView(ViewPtr view) {
  if (header_) header_->removeFromParent();
  header_ = std::move(view);
  if (header_) add(header_);
  setNeedsLayout();
}
void TableView::setFooterView(ViewPtr view) {
  if (footer_) footer_->removeFromParent();
  footer_ = std::move(view);
  if (footer_) add(footer_);
  setNeedsLayout();
}

void TableView::layout() {
  rows_->setItemSize({width(), rowHeight_});
  rows_->setRoom(header_ ? header_->height() : 0, footer_ ? footer_->height() : 0);
  CollectionView::layout();
  if (header_) header_->setFrame(QRectF(0, 0, width(), header_->height()));
  if (footer_) {
    footer_->setFrame(
        QRectF(0, contentSize().height() - footer_->height(), width(), footer_->height()));
  }
  const auto data = adapter_->source.lock();
  const QStringList titles = data ? data->sectionIndexTitles(*this) : QStringList();
  if (titles.isEmpty() && !letters_) return;
  // Beside the rows, not among them: it must not scroll.
  if (!letters_) letters_ = std::make_shared<Letters>(*this);
  if (parent() && letters_->parent() != parent()) parent()->insertAbove(letters_, this);
  letters_->titles = titles;
  letters_->setHidden(isHidden() || titles.isEmpty());
  const QRectF area = frame().marginsRemoved(inset());
  letters_->setFrame(QRectF(area.right() - 18, area.top(), 18, area.height()));
}

// --- Actions ---

void TableView::deleteRow(IndexPath path) {
  open_ = {};
  const CellPtr above = cellAt({path.section, path.item - 1});
  if (above) above->setNeedsDisplay();  // its line may end the section now
  update({.deletedItems = {path}, .deletedSections = {}, .layout = nullptr},
         weakly([this](bool) { setNeedsLayout(); }));  // places the footer
}

void TableView::reload() {
  open_ = {};
  CollectionView::reload();
}

bool TableView::gestureShouldBegin(Gesture& gesture) {
  if (&gesture != swipe_.get()) return true;
  const IndexPath path = pathAt(swipe_->location(this));
  if (!path.isValid()) return false;
  const auto own = adapter_->delegate.lock();
  return path == open_ || (own && own->actionTitleForRowAtIndexPath(*this, path));
}

void TableView::openAction(IndexPath path, double width, bool animated) {
  const auto row = std::dynamic_pointer_cast<TableCell>(cellAt(path));
  if (!row) return;
  if (open_ != path) {
    closeAction(true);
    open_ = path;
    const auto own = adapter_->delegate.lock();
    const auto title = own ? own->actionTitleForRowAtIndexPath(*this, path) : std::nullopt;
    row->setAction(title.value_or(QStringLiteral("删除")), weakly([this, raw = row.get()] {
                     const IndexPath now = raw->indexPath();
                     const auto data = adapter_->source.lock();
                     closeAction(true);
                     if (data && now.isValid()) data->commitDeleteForRowAtIndexPath(*this, now);
                   }));
  }
  row->showAction(width, animated);
}

void TableView::closeAction(bool animated) {
  const auto row = std::dynamic_pointer_cast<TableCell>(cellAt(std::exchange(open_, {})));
  if (row) row->showAction(0, animated);
}

void TableView::swiped() {
  if (swipe_->state() == GestureState::began) {
    openAction(pathAt(swipe_->location(this)), 0, false);
  }
  const double way = -swipe_->translation(this).x();
  const double speed = -swipe_->velocity(this).x();
  if (swipe_->isRunning())
    return openAction(open_, std::clamp(way, 0.0, kActionWidth * 1.4), false);
  const bool stays = speed > 200 || (way > kActionWidth / 2 && speed > -200);
  stays ? openAction(open_, kActionWidth, true) : closeAction(true);
}

void TableView::touchesBegan(const Touch& touch) {
  if (open_.isValid()) return closeAction(true);
  CollectionView::touchesBegan(touch);
}

void TableView::setEditing(bool editing, bool animated) {
  if (editing == editing_) return;
  editing_ = editing;
  closeAction(animated);
  for (const CellPtr& cell : visibleCells()) {
    if (auto* row = dynamic_cast<TableCell*>(cell.get())) {
      row->showDeleteMark(adapter_->hasMark(row->indexPath()), adapter_->marked(*row), animated);
    }
  }
}

}  // namespace ui
