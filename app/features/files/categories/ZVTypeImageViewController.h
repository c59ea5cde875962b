#pragma once

#include "app/features/files/BrowserListViewController.h"

/// All of the user's pictures, below a row that opens their groups. Main thread.
class ZVTypeImageViewController final : public BrowserListViewController {
 public:
  ZVTypeImageViewController();

  void beginLoadData(bool refresh) override;

 private:
  void groupAction();
  QString footerViewText() const override;
};
