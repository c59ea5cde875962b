#include "app/features/files/groups/ZVGroupChooseViewController.h"

#include "app/features/files/groups/GroupViews.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Screen.h"

ZVGroupChooseViewController::ZVGroupChooseViewController(ZelvarFileList files,
                                                         FinishBlock finishBlock)
    : files_(std::move(files)), finishBlock_(std::move(finishBlock)) {
  setTitle("选择照片分组");
  navigationItem()->setRightItem(
      ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { dismiss(true); })));
  if (!files_.isEmpty()) setHeadersArray({QString()});
}

void ZVGroupChooseViewController::didSelectedObject(const ZelvarGroupPtr& group) {
  dismiss(true);
  finishBlock_(group);
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVGroupChooseViewController::makeLayout() const {
  const auto layout = ZVGroupListViewController::makeLayout();
  layout->setHeaderSize({ui::Screen::main().size().width(), ZVGroupChooseHeaderView::kHeight});
  return layout;
}

ListViewClass ZVGroupChooseViewController::headerClass() const {
  return {"moved", [files = files_] { return std::make_shared<ZVGroupChooseHeaderView>(files); }};
}
