#include "app/features/files/BrowserListViewController.h"

#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr int kStripSection = 1;  // below that of the search field

void report(int64_t code) {
  if (code != 0) reportTouch(code);
}

}  // namespace

BrowserListViewController::BrowserListViewController(BrowserListTraits traits, TypeListKeys keys)
    : ZVBaseTypeViewController(std::move(keys)), traits_(std::move(traits)) {
  shouldUseYellowBar = true;
}

// --- Loading ---

void BrowserListViewController::load(ListLoader::Request request) {
  loader_.load(std::move(request),
               weakly([this](ListLoader::Content& content, const ListLoader::Status& status) {
                 didLoad(content, status);
               }));
}

void BrowserListViewController::loadCategory(Category category, bool refresh, Arrange arrange) {
  category_ = category;
  if (!arrange) arrange = ListLoader::sectionsOf<ZelvarFileList>;
  load([=](const ListLoader::Reply& reply) {
    base::shared<ZelvarSDK>()->fetchFileList(
        refresh, static_cast<int>(category),
        [=](ZelvarFileList files, bool more, bool finished, ZelvarDataFrom, platform::Error error) {
          // After an error the next page can be asked for again.
          reply({more || bool(error), finished, error}, [=] { return arrange(files); });
        });
  });
}

CloudLists BrowserListViewController::shownLists() const {
  return category_ ? CloudLists{.kinds = 1U << static_cast<int>(*category_)} : CloudLists();
}

void BrowserListViewController::didLoad(ListLoader::Content& content,
                                        const ListLoader::Status& status) {
  if (status.error) return endLoadData(status.hasMore, status.error);
  if (status.finished) {
    return showSections(std::move(content.sections), std::move(content.headers), status.hasMore);
  }
  // What is not cached yet is not known to be empty.
  if (content.sections.empty() && !hasData()) return;
  showInterimSections(std::move(content.sections), std::move(content.headers));
}

ZVEmptyView::Ptr BrowserListViewController::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(ui::Image::named(traits_.emptyImage), traits_.emptyText,
                                         traits_.emptyDetail);
}

// --- Taps ---

void BrowserListViewController::endLoadData(bool hasMore, const platform::Error& error) {
  ZVBaseTypeViewController::endLoadData(hasMore, error);
  if (error || !std::exchange(showsNewest_, false)) return;
  // Until this load is done with, the list keeps its place.
  platform::Queue::main().async(weakly([this] {
    ui::IndexPath newest;
    uint64_t time = 0;
    for (int section = 0; section < std::ssize(sectionArray()); ++section) {
      for (int item = 0; item < std::ssize(sectionArray()[section]); ++item) {
        const auto entry = itemAt({section, item}).as<ZelvarItem>();
        if (!entry || entry->mtime() <= time) continue;
        newest = {section, item};
        time = entry->mtime();
      }
    }
    if (time > 0) {
      collectionView()->scrollTo(newest, ui::CollectionView::Position::center, false);
    }
  }));
}

void BrowserListViewController::reportTap() const {
  report(traits_.tapCode);
}

void BrowserListViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                         ui::IndexPath path) {
  ZVBaseTypeViewController::didSelectItemAtIndexPath(list, path);
  if (!isEditing()) reportTap();
}

void BrowserListViewController::didClickedDropDownButton(ZVBaseListCollectionViewCell& cell,
                                                         ui::Button& button) {
  ZVBaseTypeViewController::didClickedDropDownButton(cell, button);
  report(traits_.menuCode);
}

// --- What lies on top ---

void BrowserListViewController::setTopStrip(ui::CellPtr strip) {
  topEmptySectionCount = kStripSection + 1;
  topStripHeight_ = strip->height();
  topStrip_ = std::move(strip);
}

std::optional<QSizeF> BrowserListViewController::headerSizeForSection(ui::CollectionView& list,
                                                                      int section) {
  if (topStrip_ && section == kStripSection) return QSizeF(list.width(), topStripHeight_);
  return ZVBaseTypeViewController::headerSizeForSection(list, section);
}

ui::CellPtr BrowserListViewController::viewForElement(ui::CollectionView& list,
                                                      ui::ElementKind kind, ui::IndexPath path) {
  if (topStrip_ && kind == ui::ElementKind::header && path.section == kStripSection) {
    return topStrip_;
  }
  return ZVBaseTypeViewController::viewForElement(list, kind, path);
}
