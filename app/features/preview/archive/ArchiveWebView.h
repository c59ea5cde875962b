#pragma once

#include "app/features/preview/online/PreviewWebView.h"

/// One folder of an archive in the server's preview page; a tap on a folder in it loads the page
/// again for that one. Main thread.
class ArchiveWebView final : public PreviewWebView {
 public:
  static constexpr double kTimeoutSeconds = 60;

  using PreviewWebView::PreviewWebView;

 private:
  void start() override;
  void contentDidLoad(const QJsonObject& params) override;
  void openFile(const QJsonObject& params) override;

  QString curPath_;
  bool wantsInit_ = true;  // as the page last said of its next load
};
