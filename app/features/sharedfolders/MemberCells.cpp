#include "app/features/sharedfolders/MemberCells.h"

#include "app/features/sharedfolders/FolderRequests.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

const QColor kLine(220, 220, 220);
const QColor kOrange(250, 137, 42);
constexpr double kMargin = 10;
constexpr double kNameGap = 20;
constexpr double kAvatarSide = 36;
constexpr double kCountSide = 40;

void moveLeftEdge(ui::View& view, double left) {
  QRectF frame = view.frame();
  frame.setLeft(left);
  view.setFrame(frame);
}

}  // namespace

GroupNameCell::GroupNameCell() : TableCell(ui::TableCellStyle::value) {
  textLabel()->setText("名称");
  setAccessory(ui::Accessory::arrow);
  addTopLineWithColor(*this, kLine);
  addBottomLineWithColor(*this, kLine);
}

void GroupNameCell::layout() {
  TableCell::layout();
  textLabel()->setFrame({QPointF(kMargin, 0), textLabel()->size()});
  moveLeftEdge(*detailLabel(), textLabel()->frame().right() + kNameGap);
}

QString ZVUserCell::nameOf(const ZelvarUser& user) {
  return user.name().isEmpty() ? QString::number(user.uin()) : user.name();
}

ZVUserCell::ZVUserCell()
    : headerView_(contentView()->add(std::make_shared<TZImageView>())),
      countLabel_(std::make_shared<ui::Label>(QString(), ui::systemFont(12), colors::detail)) {
  headerView_->setCornerRadius(kAvatarSide / 2);
  headerView_->setClips(true);
  headerView_->loadingImage = headerView_->failureImage = ui::Image::named("user_avatar");
  countLabel_->setFrame({0, 0, kCountSide, kCountSide});
  setAccessoryView(countLabel_);
  setShowsSelection(false);
  addBottomLineWithColor(*this, kLine);
}

void ZVUserCell::setUser(const ZelvarUser& user, const ZelvarDir& rootDir) {
  user.logo().isEmpty() ? headerView_->setImage(headerView_->loadingImage)
                        : headerView_->setUrl(user.logo());
  textLabel()->setText(nameOf(user));
  const bool isOwner = static_cast<uint64_t>(user.uin()) == sharedfolders::ownerUinOf(rootDir);
  countLabel_->setText(isOwner ? "创建者" : "");
  countLabel_->setTextColor(user.upload_file_count() > 0 ? kOrange : colors::detail);
}

void ZVUserCell::layout() {
  TableCell::layout();
  headerView_->setFrame({kMargin, (height() - kAvatarSide) / 2, kAvatarSide, kAvatarSide});
  moveLeftEdge(*textLabel(), headerView_->frame().right() + kMargin);
}
