#pragma once

#include "app/shared/images/TZImageView.h"
#include "platform/ui/lists/TableCell.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The rows of the folder chooser: icon and name. Main thread.
class UploadChooseDirectoryBaseTableViewCell : public ui::TableCell {
 public:
  UploadChooseDirectoryBaseTableViewCell();

  virtual void setCurrentCellItem(const ZelvarItem& item);
  void layout() override;

 protected:
  const std::shared_ptr<TZImageView> iconImageView_;
  const std::shared_ptr<ui::Label> nameLabel_;
};

/// A folder, which a tap opens.
class UploadChooseDirectoryDirTableViewCell final : public UploadChooseDirectoryBaseTableViewCell {
 public:
  UploadChooseDirectoryDirTableViewCell() { setAccessory(ui::Accessory::arrow); }
};

/// A file, with its star, time and size.
class UploadChooseDirectoryFileTableViewCell final : public UploadChooseDirectoryBaseTableViewCell {
 public:
  UploadChooseDirectoryFileTableViewCell();

  void setCurrentCellItem(const ZelvarItem& item) override;
  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> starImageView_;
  const std::shared_ptr<ui::Label> detailLabel_;
};
