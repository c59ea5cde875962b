#include "app/features/files/TitleMenu.h"

#include "app/shared/filelist/ZVBaseTypeViewController.h"

namespace {

struct Choice {
  std::variant<ItemOrder, ListViewType> setting;
  int64_t touchCode;
};

template <class Setting>
ZVTCbjectPtr entry(const QString& text, Setting setting, int64_t touchCode, bool selected,
                   bool enabled = true) {
  return std::make_shared<ZVTCbject>(ZVTCbject{.text = text,
                                               .type = static_cast<int64_t>(setting),
                                               .selected = selected,
                                               .enable = enabled,
                                               .dataObject = Choice{setting, touchCode}});
}

}  // namespace

void TitleMenu::attach(LoadingTitleView& title, const ui::Control::Handler& tapped) {
  arrow_ = title.titleImageButton();
  arrow_->onTap(tapped);
  title.titleButton()->onTap(tapped);
  setOpen(nullptr);
}

void TitleMenu::toggle(ui::ViewController& page, const ZVBaseTypeViewController& list,
                       bool offersOrder) {
  if (open_) return close(true);
  const bool byName = list.order() == ItemOrder::nameAToZ;
  const bool hasRows = list.viewType() == ListViewType::list;
  ZVTitleChouseView::Groups groups;
  if (offersOrder) {
    groups.push_back({
        entry("按时间排序", ItemOrder::newestFirst, 31002, !byName),
        entry("按A-Z排序", ItemOrder::nameAToZ, 31003, byName, !list.aToZSortDisabled()),
    });
  }
  groups.push_back({
      entry("列表视图", ListViewType::list, 31004, hasRows),
      entry("缩略图视图", ListViewType::thumbnails, 31005, !hasRows),
  });
  setOpen(ZVTitleChouseView::showInViewController(page, std::move(groups)));
}

void TitleMenu::close(bool animated) {
  if (!open_) return;
  open_->clouseWithAnimted(animated);
  setOpen(nullptr);
}

int64_t TitleMenu::apply(const ZVTCbjectPtr& entry, ZVBaseTypeViewController& list) {
  setOpen(nullptr);
  if (!entry) return 0;
  const auto choice = std::any_cast<Choice>(entry->dataObject);
  if (const auto* order = std::get_if<ItemOrder>(&choice.setting)) {
    list.setOrder(*order);
  } else {
    list.setViewType(std::get<ListViewType>(choice.setting));
  }
  return choice.touchCode;
}

void TitleMenu::setOpen(std::shared_ptr<ZVTitleChouseView> view) {
  open_ = std::move(view);
  arrow_->setImage(ui::Image::named(open_ ? "dr_ic_index_up.png" : "dr_ic_index_down.png"));
}
