#pragma once

#include "app/features/preview/online/PreviewWebView.h"

/// A document in the server's preview page, which adds pages as the user scrolls. Main thread.
class FileWebView final : public PreviewWebView {
 public:
  /// It loads through the web view network library while the server's switch says so.
  FileWebView(OnlinePreview preview, std::function<void()> failed);

 private:
  void start() override {
    sendInit();
    sendCommand("addMorePage");
  }
};
