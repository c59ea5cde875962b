#pragma once

#include "app/preview/online/PreviewWebView.h"

/// A document in the server's preview page, which adds pages as the user scrolls. Main thread.
class FileWebView final : public PreviewWebView {
 public:
  using PreviewWebView::PreviewWebView;

 private:
  void start() override {
    sendInit();
    sendCommand("addMorePage");
  }
};
