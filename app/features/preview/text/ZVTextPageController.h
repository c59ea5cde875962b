#pragma once

#include "app/features/preview/text/ZVTextViewerConfig.h"
#include "platform/ui/pages/ViewController.h"

/// One page of the text reader. Main thread.
class ZVTextPageController final : public ui::ViewController {
 public:
  /// The page counts through the whole file.
  ZVTextPageController(int page, QString content, ZVTextViewerConfig config)
      : page_(page), content_(std::move(content)), config_(std::move(config)) {}

  int page() const { return page_; }
  void viewDidLoad() override;

 private:
  const int page_;
  const QString content_;
  const ZVTextViewerConfig config_;
};
