#include "app/features/search/ZVSearchHistoryViewController.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

const QString kHistoryKey = QStringLiteral("kDirectorySearchHistorys");
constexpr qsizetype kMostEntries = 30;
constexpr int kMostRows = 3;
constexpr QPointF kFirstButton(15, 16);
constexpr double kButtonHeight = 28;
constexpr double kNarrowest = 52;
constexpr double kWidest = 125;
constexpr double kGap = 10;

std::shared_ptr<ui::Button> entryButton(const QString& text, ui::Control::Handler tapped) {
  const auto button = std::make_shared<ui::Button>(text, std::move(tapped));
  button->setFont(ui::systemFont(14));
  button->setTitleColor(Qt::black);
  button->setContentInsets({12, 0, 12, 0});
  button->setBorder(ui::Screen::main().pixel(), colors::hairline);
  button->setCornerRadius(2);
  button->setHitInsets({-kGap / 2, -kGap / 2, -kGap / 2, -kGap / 2});
  return button;
}

}  // namespace

// --- The stored list ---

QStringList ZVSearchHistoryViewController::searchHistoryList() {
  return CloudUserDefaultsUtils::objectForUserKey(kHistoryKey).toStringList();
}

void ZVSearchHistoryViewController::addSearchHistory(const QString& text) {
  if (text.isEmpty()) return;
  QStringList list = searchHistoryList();
  list.removeAll(text);
  list.prepend(text);
  store(list.mid(0, kMostEntries));
}

void ZVSearchHistoryViewController::deleteSearchHistory(const QString& text) {
  QStringList list = searchHistoryList();
  if (list.removeAll(text) > 0) store(list);
}

void ZVSearchHistoryViewController::store(const QStringList& list) {
  CloudUserDefaultsUtils::setUserObject(QVariantList(list.begin(), list.end()), kHistoryKey);
  refreshSearchHistory();
}

// --- The view ---

void ZVSearchHistoryViewController::viewDidLayoutSubviews() {
  if (std::exchange(prevViewBounds_, view()->bounds()) != view()->bounds()) refreshSearchHistory();
}

void ZVSearchHistoryViewController::refreshSearchHistory() {
  view()->removeChildren();
  const QStringList list = searchHistoryList();
  if (!list.isEmpty()) return addClearButton(addEntryButtons(list) + 24);
  const auto empty = view()->add(
      ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_recent"), "没有搜索历史", {}));
  empty->setFrame(view()->bounds());
}

double ZVSearchHistoryViewController::addEntryButtons(const QStringList& list) {
  QPointF corner = kFirstButton;
  int rows = 1;
  for (const QString& text : list) {
    const auto button = entryButton(text, weakly([this, text](ui::Control&) {
                                      if (const auto delegate = delegate_.lock()) {
                                        delegate->zvSearchHistoryViewControllerCellDidClicked(text);
                                      }
                                    }));
    const double width = std::clamp(button->intrinsicSize().width(), kNarrowest, kWidest);
    if (corner.x() + width + kGap > view()->width() - kGap) {
      if (++rows > kMostRows) break;
      corner = {kFirstButton.x(), corner.y() + kButtonHeight + kGap};
    }
    view()->add(button)->setFrame({corner, QSizeF(width, kButtonHeight)});
    corner.rx() += width + kGap;
  }
  return corner.y() + kButtonHeight;
}

void ZVSearchHistoryViewController::addClearButton(double top) {
  const auto button = view()->add(std::make_shared<ui::Button>(
      "清空搜索记录", weakly([this](ui::Control&) { clearAction(); })));
  button->setFont(ui::systemFont(16));
  button->setTitleColor(colors::link);
  const QSizeF size = button->intrinsicSize();
  button->setFrame({QPointF((view()->width() - size.width()) / 2, top), size});
}

void ZVSearchHistoryViewController::clearAction() {
  if (const auto delegate = delegate_.lock()) {
    delegate->zvSearchHistoryViewControllerDidClickCleanHistory();
  }
  ui::Question{.button = "清空搜索记录", .form = ui::Question::warning}.ask(
      weakly([this] { clearSearchHistory(); }), this);
}
