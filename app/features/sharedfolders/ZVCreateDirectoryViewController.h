#pragma once

#include "app/features/sharedfolders/FormViewController.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Asks for the name of a new shared folder, creates it and leads on to the invitations. Main
/// thread.
class ZVCreateDirectoryViewController final : public NameFormViewController {
 public:
  /// Without a name it proposes one with the user's.
  explicit ZVCreateDirectoryViewController(const QString& folderDefaultName = {});

  void viewDidLoad() override;

 private:
  void confirm() override;
  void didCreate(const ZelvarDirPtr& dir, const platform::Error& error);

  bool isCreating_ = false;
  QString requestName_ = ZelvarSDK::newRequestName();
};
