#include "app/features/preview/FileSummaryView.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/ShortTexts.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr double kIconSide = 113;
constexpr double kLineGap = 12;
constexpr double kBlockGap = 25;
constexpr QSizeF kButtonSize(140, 40);

}  // namespace

FileSummaryView::FileSummaryView(double iconShift)
    : iconShift_(iconShift),
      fileIconImageView_(add(std::make_shared<ui::ImageView>())),
      fileNameLabel_(addLabel(17, Qt::black)),
      fileSizeLabel_(addLabel(14, colors::formText)),
      tipsLabel_(addLabel(16, colors::formText)),
      button_(add(std::make_shared<ui::Button>())) {
  setResizing(ui::kFills);
  fileIconImageView_->setContentMode(ui::ContentMode::fit);
  button_->setTitleColor(Qt::white);
  button_->setBackgroundImage(stretchableImageByCenter(ui::Image::named("btn_blue_nor")));
  button_->setBackgroundImage(stretchableImageByCenter(ui::Image::named("btn_blue_pressed")),
                              ui::ButtonState::highlighted);
}

std::shared_ptr<ui::Label> FileSummaryView::addLabel(double fontSize, const QColor& color) {
  auto label = add(std::make_shared<ui::Label>(QString(), ui::systemFont(fontSize), color));
  label->setAlignment(Qt::AlignHCenter);
  label->setLines(0);
  return label;
}

void FileSummaryView::setFile(const ZelvarFile& file) {
  fileIconImageView_->setImage(ZVFileUtils::getFileIcon(file.name(), 640));
  fileSizeLabel_->setText(formatFileSize(static_cast<int64_t>(file.size())));
  setName(file.name());
}

void FileSummaryView::setName(const QString& name) {
  fileNameLabel_->setText(name);
  setNeedsLayout();
}

void FileSummaryView::setHint(const QString& hint) {
  tipsLabel_->setText(hint);
  setNeedsLayout();
}

void FileSummaryView::layout() {
  double y = height() / 4 + iconShift_ - kIconSide / 2;
  const auto centred = [&](QSizeF size) {
    return QRectF({std::round((width() - size.width()) / 2), std::round(y)}, size);
  };
  const auto stack = [&](ui::View& view, QSizeF size, double gap) {
    view.setFrame(centred(size));
    y += size.height() + gap;
  };
  const auto stackText = [&](ui::Label& label, double gap) {
    const double room = width() - 40;
    stack(label, {room, label.sizeThatFits({room, 0}).height()}, gap);
  };
  stack(*fileIconImageView_, {kIconSide, kIconSide}, kLineGap);
  stackText(*fileNameLabel_, kLineGap);
  stackText(*fileSizeLabel_, kBlockGap);
  if (accessory_) accessory_->setFrame(centred(accessory_->size()));
  if (!tipsLabel_->text().isEmpty()) stackText(*tipsLabel_, kBlockGap);
  button_->setFrame(centred(kButtonSize));
}
