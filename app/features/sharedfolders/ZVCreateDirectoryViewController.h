#pragma once

#include "app/features/sharedfolders/FormViewController.h"

/// Asks for the name of a new shared folder, creates it and leads on to the invitations. Main
/// thread.
class ZVCreateDirectoryViewController final : public NameFormViewController {
 public:
  /// Without a name it proposes one with the user's.
  explicit ZVCreateDirectoryViewController(const QString& folderDefaultName = {});

  void viewDidLoad() override;

 private:
  void create();

  bool isCreating_ = false;
};
