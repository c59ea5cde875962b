#include "app/shared/filelist/TypeListViews.h"

#include "platform/ui/view/Screen.h"

namespace {

constexpr double kHeaderHeight = 25;
constexpr double kCheckSide = 44;
constexpr double kCheckMargin = 4;

double screenWidth() {
  return ui::Screen::main().size().width();
}

}  // namespace

ZVTypeListLayout::ZVTypeListLayout() {
  autoSpace = false;
  setItemSpacing(0);
  setLineSpacing(0);
  setColumnCount(1);
  setItemSize({screenWidth(), kTypeListCellHeight});
  setHeaderSize({screenWidth(), kHeaderHeight});
}

ZVTypeThumbLayout::ZVTypeThumbLayout() {
  autoSpace = false;
  setSectionInset({10, 10, 10, 20});
  setItemSpacing(8);
  setLineSpacing(10);
  setColumnCount(3);
  setItemSize(itemSize() + QSizeF(0, kDirectoryFileGridBottomHeight));
  setHeaderSize({screenWidth(), kHeaderHeight});
}

QRectF ZVBaseTypeCell::checkedButtonFrame() const {
  return {width() - kCheckMargin - kCheckSide, kCheckMargin, kCheckSide, kCheckSide};
}

void ZVBaseTypeCell::layout() {
  ZVBaseFileGridCollectionCell::layout();
  const QRectF name = textLabel()->frame();
  textLabel()->setFrame(QRectF(0, name.top(), width(), name.height()));
}
