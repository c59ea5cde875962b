#pragma once

#include "app/features/files/BrowserListViewController.h"

/// All of the user's videos. Main thread.
class ZVTypeVideoViewController final : public BrowserListViewController {
 public:
  ZVTypeVideoViewController();

  void beginLoadData(bool refresh) override;

 private:
  QString footerViewText() const override;
};
