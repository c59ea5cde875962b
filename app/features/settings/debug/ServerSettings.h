#pragma once

#include "app/features/settings/debug/DebugPage.h"

namespace ui {
class TextField;
}

/// The developers' pages that choose a server. They list those that the deployment names. Main
/// thread.

/// Points the link at another access server, now and at each later start of an internal build.
class TZServerSettingViewController final : public settings::DebugPage {
 public:
  TZServerSettingViewController() : DebugPage("服务器设置") {}

 private:
  std::vector<Entry> menus() override;
};

/// The same for a typed address.
class TZServerCustomViewController final : public ui::ViewController {
 public:
  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  void selectionAction();

  std::shared_ptr<ui::TextField> textField_;
};

/// Only shows the upload servers: the cloud names the server of each upload.
class TZUploadSdkSettingViewController final : public settings::DebugPage {
 public:
  TZUploadSdkSettingViewController() : DebugPage("上传服务器设置") {}

 private:
  std::vector<Entry> menus() override;
};
