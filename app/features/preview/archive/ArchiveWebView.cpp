#include "app/features/preview/archive/ArchiveWebView.h"

void ArchiveWebView::start() {
  sendInit(curPath_);
  sendCommand("showFileList");
}

void ArchiveWebView::openFile(const QJsonObject& params) {
  if (params["isFolder"].toVariant().toInt() != 1) return;
  curPath_ = params["path"].toString();
  loadRequest(kTimeoutSeconds);
  setFirstLoadPage(wantsInit_);
}

void ArchiveWebView::contentDidLoad(const QJsonObject& params) {
  wantsInit_ = params["stage"].toVariant().toInt() == 0;
}
