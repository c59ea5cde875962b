#pragma once

#include "app/features/files/BrowserListViewController.h"

/// All of the user's documents, with a filter by kind that works on the phone. Main thread.
class ZVDocumentViewController final : public BrowserListViewController {
 public:
  ZVDocumentViewController();

  void beginLoadData(bool refresh) override;

 private:
  void switchContent(int index);
  void didLoad(ListLoader::Content& content, const ListLoader::Status& status) override;
  QString footerViewText() const override;

  int currentIndex_ = 0;
};
