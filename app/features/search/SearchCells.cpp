#include "app/features/search/SearchCells.h"

#include "app/common/text/ShortTexts.h"
#include "app/features/search/FolderPaths.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

constexpr int kIconPixels = 128;
constexpr int kTilePixels = 256;
constexpr double kLineHeight = 20;

std::shared_ptr<ui::Label> label(double fontSize, const QColor& color) {
  return std::make_shared<ui::Label>(QString(), ui::systemFont(fontSize), color);
}

std::shared_ptr<TZImageView> thumbnailView() {
  const auto view = std::make_shared<TZImageView>();
  view->setTakesTouches(false);
  return view;
}

}  // namespace

// --- Rows ---

ZVSearchListCollectionViewCell::ZVSearchListCollectionViewCell()
    : iconImageView_(contentView()->add(thumbnailView())),
      nameLabel_(contentView()->add(label(14, Qt::black))),
      detailLabel_(contentView()->add(label(12, colors::lightGrey))),
      separateView_(contentView()->add(std::make_shared<ui::View>())) {
  detailLabel_->setTruncation(ui::Truncation::middle);
  separateView_->setBackgroundColor(colors::lightGrey);
}

void ZVSearchListCollectionViewCell::setZelvarItem(const ZelvarItemPtr& item,
                                                   const QString& searchText, FolderPaths& paths) {
  zelvarItem_ = item;
  updateNameLabel(searchText);
  updateDetailLabel(paths);
  setImageWithZelvarItem(*iconImageView_, *item, kIconPixels, false);
  setNeedsLayout();
}

void ZVSearchListCollectionViewCell::updateNameLabel(const QString& searchText) {
  const QString name = zelvarItem_->name();
  const qsizetype start = name.indexOf(searchText, 0, Qt::CaseInsensitive);
  if (start < 0) return nameLabel_->setText(name);
  const QFont font = ui::systemFont(16);
  nameLabel_->setRuns({{name.left(start), font, Qt::black},
                       {name.mid(start, searchText.size()), font, colors::button},
                       {name.mid(start + searchText.size()), font, Qt::black}});
}

void ZVSearchListCollectionViewCell::updateDetailLabel(FolderPaths& paths) {
  const auto file = std::dynamic_pointer_cast<ZelvarFile>(zelvarItem_);
  if (std::dynamic_pointer_cast<ZelvarNote>(file)) {
    return detailLabel_->setText(formatedShowTime(static_cast<double>(file->mtime() / 1000)));
  }
  detailLabel_->setText({});
  if (!file) return;
  paths.lookUp(file, weakly([this, file](const QString& path) {
                 if (zelvarItem_ == file) detailLabel_->setText(path);
               }));
}

void ZVSearchListCollectionViewCell::layout() {
  CollectionCell::layout();
  const QRectF icon(15, 8, height() - 16, height() - 16);
  QRectF text = bounds().adjusted(icon.right() + 10, 0, -15, 0);
  iconImageView_->setFrame(icon);
  detailLabel_->setFrame(
      QRectF(text.left(), height() - kLineHeight - 3, text.width(), kLineHeight));
  if (zelvarItem_ && !zelvarItem_->isDir()) text.adjust(0, 5, 0, -kLineHeight - 3);
  nameLabel_->setFrame(text);
  const double pixel = ui::Screen::main().pixel();
  separateView_->setFrame(QRectF(60, height() - pixel, width() - 60, pixel));
}

// --- Tiles ---

ZVSearchImageCollectionViewCell::ZVSearchImageCollectionViewCell()
    : imageView_(contentView()->add(thumbnailView())),
      timeLabel_(contentView()->add(label(12, Qt::white))) {
  imageView_->setBackgroundColor(QColor(222, 226, 233));
}

void ZVSearchImageCollectionViewCell::setZelvarItem(const ZelvarFile& file) {
  itemHash_ = file.hash();
  setImageWithZelvarFile(*imageView_, file, kTilePixels);
  timeLabel_->setText(file.type() == ZelvarFile::video ? formatedDurationTime(file.duration())
                                                       : QString());
}

void ZVSearchImageCollectionViewCell::layout() {
  CollectionCell::layout();
  imageView_->setFrame(bounds());
  timeLabel_->setFrame(QRectF(6, height() - 5 - kLineHeight, width() - 6, kLineHeight));
}

ZVSearchImageMoreCollectionViewCell::ZVSearchImageMoreCollectionViewCell()
    : numberLabel_(contentView()->add(label(16, Qt::white))) {
  numberLabel_->setBackgroundColor(colors::veil);
  numberLabel_->setAlignment(Qt::AlignHCenter);
}

void ZVSearchImageMoreCollectionViewCell::setNumber(size_t number) {
  numberLabel_->setText(QString("共%1张 >").arg(number));
}

void ZVSearchImageMoreCollectionViewCell::layout() {
  ZVSearchImageCollectionViewCell::layout();
  numberLabel_->setFrame(bounds());
}

// --- The header ---

ZVSearchHeaderCollectionReusableView::ZVSearchHeaderCollectionReusableView()
    : titleLabel_(contentView()->add(label(14, colors::lightGrey))) {}

void ZVSearchHeaderCollectionReusableView::layout() {
  CollectionCell::layout();
  titleLabel_->setFrame(bounds().adjusted(10, 0, -10, 0));
}
