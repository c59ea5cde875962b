#pragma once

/// The rows, photo tiles and section header of the search results. Main thread.

#include "app/shared/images/TZImageView.h"
#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ModelTypes.h"

class FolderPaths;

/// A folder, file or note whose name shows the first match in blue. Below its name, a file has the
/// path of its folder and a note its time.
class ZVSearchListCollectionViewCell final : public ui::CollectionCell {
 public:
  static constexpr double kHeight = 52;

  ZVSearchListCollectionViewCell();

  void setZelvarItem(const ZelvarItemPtr& item, const QString& searchText, FolderPaths& paths);
  void layout() override;

 private:
  void updateNameLabel(const QString& searchText);
  void updateDetailLabel(FolderPaths& paths);

  const std::shared_ptr<TZImageView> iconImageView_;
  const std::shared_ptr<ui::Label> nameLabel_;
  const std::shared_ptr<ui::Label> detailLabel_;
  const ui::ViewPtr separateView_;
  ZelvarItemPtr zelvarItem_;
};

/// A photo, or a video with its length.
class ZVSearchImageCollectionViewCell : public ui::CollectionCell {
 public:
  ZVSearchImageCollectionViewCell();

  void setZelvarItem(const ZelvarFile& file);
  size_t itemHash() const override { return itemHash_; }
  void layout() override;

 private:
  const std::shared_ptr<TZImageView> imageView_;
  const std::shared_ptr<ui::Label> timeLabel_;
  size_t itemHash_ = 0;
};

/// The last tile of a section, darkened, with the number of all its photos.
class ZVSearchImageMoreCollectionViewCell final : public ZVSearchImageCollectionViewCell {
 public:
  ZVSearchImageMoreCollectionViewCell();

  void setNumber(size_t number);
  void layout() override;

 private:
  const std::shared_ptr<ui::Label> numberLabel_;
};

class ZVSearchHeaderCollectionReusableView final : public ui::CollectionCell {
 public:
  static constexpr double kHeight = 43;

  ZVSearchHeaderCollectionReusableView();

  void setTitle(const QString& title) { titleLabel_->setText(title); }
  void layout() override;

 private:
  const std::shared_ptr<ui::Label> titleLabel_;
};
