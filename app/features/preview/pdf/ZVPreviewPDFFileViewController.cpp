#include "app/features/preview/pdf/ZVPreviewPDFFileViewController.h"

#include "app/common/files/ZVFileUtils.h"

bool ZVPreviewPDFFileViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && ZVFileUtils::isPDFTypeFile(file->name()) && !isFileNeedDownload(*file);
}

void ZVPreviewPDFFileViewController::reloadContentView() {
  const QString path = localPathOrComplain();
  if (!path.isNull()) showPDF(path);
}
