#include "app/features/preview/archive/ArchiveWebView.h"

#include "app/shared/views/messages/ZVMessageTip.h"

void ArchiveWebView::start() {
  sendInit(curPath_);
  sendCommand("showFileList");
}

void ArchiveWebView::openFile(const QJsonObject& params) {
  if (params["isFolder"].toVariant().toInt() != 1) return ZVMessageTip::tip("解压后才能打开文件");
  curPath_ = params["path"].toString();
  loadRequest(kTimeoutSeconds);
  setFirstLoadPage(wantsInit_);
}

void ArchiveWebView::contentDidLoad(const QJsonObject& params) {
  wantsInit_ = params["stage"].toVariant().toInt() == 0;
}
