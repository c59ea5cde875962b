#include "app/shared/views/controls/ScrollViewRefresh.h"

#include "platform/ui/lists/ScrollView.h"

namespace {

constexpr double kHeight = 50;

}  // namespace

std::shared_ptr<UWRefreshView> refreshView(const ui::ScrollView& list) {
  for (const ui::ViewPtr& child : list.children()) {
    if (auto header = std::dynamic_pointer_cast<UWRefreshView>(child)) return header;
  }
  return nullptr;
}

void setRefreshView(ui::ScrollView& list, const std::shared_ptr<UWRefreshView>& header) {
  const auto before = refreshView(list);
  if (before == header) return;
  if (before) before->removeFromParent();
  if (header) list.insert(header, 0);
}

std::shared_ptr<UWRefreshView> addTopRefreshViewWithDidRefreshBlock(
    ui::ScrollView& list, UWRefreshView::StartBlock block) {
  if (auto before = refreshView(list)) return before;
  const auto header =
      std::make_shared<UWRefreshView>(QRectF(0, -kHeight, list.width(), kHeight), std::move(block));
  setRefreshView(list, header);
  return header;
}

void beginTopRefreshing(ui::ScrollView& list) {
  if (const auto header = refreshView(list)) header->startRefresh();
}
void endRefreshAfterDelay(ui::ScrollView& list, double seconds) {
  if (const auto header = refreshView(list)) header->endRefreshAfterDelay(seconds);
}
void errorEndRefreshAfterDelay(ui::ScrollView& list, double seconds) {
  if (const auto header = refreshView(list)) header->errorEndRefreshAfterDelay(seconds);
}
void cancelAfterDelayEndRefresh(ui::ScrollView& list) {
  if (const auto header = refreshView(list)) header->cancelAfterDelayEndRefresh();
}
