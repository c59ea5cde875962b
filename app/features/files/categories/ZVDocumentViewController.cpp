#include "app/features/files/categories/ZVDocumentViewController.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/features/files/categories/FilterStrip.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr double kSegmentWidth = 58;

struct Filter {
  const char* title;
  const char* footerLabel;
  bool (*keeps)(const QString& name);
  int64_t touchCode;
};

constexpr Filter kFilters[] = {
    {"全部", "", [](const QString&) { return true; }, 31012},
    {"DOC", "DOC", ZVFileUtils::isDocTypeFile, 31013},
    {"XLS", "EXCEL", ZVFileUtils::isXLSTypeFile, 31014},
    {"PPT", "PPT", ZVFileUtils::isPPTTypeFile, 31015},
    {"PDF", "PDF", ZVFileUtils::isPDFTypeFile, 31016},
};

}  // namespace

ZVDocumentViewController::ZVDocumentViewController()
    : BrowserListViewController({.emptyImage = "img_empty_doc",
                                 .emptyText = "文档列表为空",
                                 .emptyDetail = "分门别类查看自己的文档",
                                 .tapCode = 31010,
                                 .menuCode = 31011}) {
  QStringList titles;
  for (const Filter& filter : kFilters) titles << filter.title;
  setTopStrip(std::make_shared<FilterStrip>(titles, kSegmentWidth,
                                            weakly([this](int index) { switchContent(index); })));
  topIndent = FilterStrip::kHeight;
}

void ZVDocumentViewController::switchContent(int index) {
  reportTouch(kFilters[index].touchCode);
  currentIndex_ = index;
  selectedSet().clear();  // a delete must not take what the filter hides
  hideRefreshView();
  startLoad(true);
}

void ZVDocumentViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  loadCategory(Category::documents, refresh,
               [keeps = kFilters[currentIndex_].keeps](ZelvarFileList files) {
                 files.removeIf([&](const ZelvarFilePtr& file) { return !keeps(file->name()); });
                 return ListLoader::sectionsOf(files);
               });
}

/// An empty list cannot be dragged to its end, and later pages may hold what the filter looks for.
void ZVDocumentViewController::didLoad(ListLoader::Content& content,
                                       const ListLoader::Status& status) {
  if (!status.error && status.finished && status.hasMore && content.sections.empty()) {
    return startLoad(false);
  }
  BrowserListViewController::didLoad(content, status);
}

QString ZVDocumentViewController::footerViewText() const {
  return QString("%1个%2文档").arg(itemCount()).arg(kFilters[currentIndex_].footerLabel);
}
