#pragma once

#include "app/features/sharedfolders/FormViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Renames a shared folder, or a folder in one. The opener's `currentDir` takes the new name. Main
/// thread.
class ZVShareDocRenameViewController final : public NameFormViewController {
 public:
  ZVShareDocRenameViewController(ZelvarDirPtr currentDir, ZelvarDirPtr rootDir)
      : NameFormViewController("重命名", "保存"),
        currentDir_(std::move(currentDir)),
        rootDir_(std::move(rootDir)) {}

  void viewDidLoad() override;

 private:
  void confirm() override;
  void close();

  const ZelvarDirPtr currentDir_;
  const ZelvarDirPtr rootDir_;
};
