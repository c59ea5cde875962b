#include "app/features/preview/archive/ZVDecompressOnlineToolBar.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewFrame.h"
#include "app/shared/views/drawing/ViewRotate360.h"
#include "platform/ui/view/Fonts.h"

ZVDecompressOnlineToolBar::ZVDecompressOnlineToolBar(const QRectF& frame)
    : View(frame),
      row_(*decompressView_, "全部解压", 10),
      progress_(progressView_->add(std::make_shared<View>(QRectF(0, 0, 0, height())))),
      progressLabel_(addProgressText("正在解压 0%", 10)),
      loadingView_(
          progressView_->add(std::make_shared<ui::ImageView>(ui::Image::named("ic_loading")))),
      showResultButton_(resultView_->add(PathRow::makeTextButton("查看已解压文件", 17))) {
  progress_->setBackgroundColor(colors::button);
  progress_->setHidden(true);
  progressLabel_->setHidden(true);
  addProgressText("正在解压...", 30)->setTextColor(colors::link);
  loadingView_->setFrame({width() / 2 - 52, 11, 22, 22});
  showResultButton_->setFrame(bounds());
  showDecompreesView();
}

ui::ViewPtr ZVDecompressOnlineToolBar::addFace() {
  const auto face = add(std::make_shared<View>(bounds()));
  face->setResizing(ui::kFills);
  return face;
}

std::shared_ptr<ui::Label> ZVDecompressOnlineToolBar::addProgressText(const QString& text,
                                                                      double x) {
  const auto label = progressView_->add(std::make_shared<ui::Label>(text, ui::systemFont(17)));
  label->setFrame({x, 7, width() - 5, height() - 14});
  label->setAlignment(Qt::AlignHCenter);
  return label;
}

void ZVDecompressOnlineToolBar::showFace(const ui::ViewPtr& face) {
  for (const auto& each : {decompressView_, progressView_, resultView_})
    each->setHidden(each != face);
  if (face != progressView_) return stopRotate(*loadingView_);
  rotate360WithDuration(*loadingView_, 1, ui::KeyAnimation::kForever, RotateTiming::even);
}

void ZVDecompressOnlineToolBar::setDecompressProgress(double value) {
  setWidth(*progress_, width() * value);
  progressLabel_->setText(QString("正在解压 %1%").arg(static_cast<int>(value * 100)));
}

void ZVDecompressOnlineToolBar::enableButtons(bool enabled) {
  leftButton()->setEnabled(enabled);
  beginDecompressButton()->setEnabled(enabled);
}
