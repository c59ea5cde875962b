#include "app/features/files/categories/ZVTypeNoteViewController.h"

#include <limits>

#include "app/common/NotificationNames.h"
#include "app/common/text/CloudDateFormatUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "base/Process.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

constexpr int64_t kDay = 86'400;

struct Age {
  const char* title;
  int64_t mostSecondsBeforeToday;
};

constexpr Age kAges[] = {
    {"今天", 0},
    {"昨天", kDay},
    {"最近7天", 7 * kDay},
    {"7天前", std::numeric_limits<int64_t>::max()},
};

void fetchNotes(const ListLoader::Reply& reply) {
  const int64_t today = CloudDateFormatUtils::todayDate(platform::now()).toSecsSinceEpoch();
  const auto answered = [=](const ZelvarNoteList& notes, bool finished,
                            const platform::Error& error) {
    reply({.finished = finished, .error = error}, [=] {
      return ZVTypeNoteViewController::sectionsByAge(
          ZVNoteTaskManager::sharedInstance()->withUnsentNewNotes(notes), today);
    });
  };
  base::shared<ZelvarSDK>()->fetchNoteList(answered);
}

}  // namespace

ZVTypeNoteViewController::ZVTypeNoteViewController()
    : BrowserListViewController({.emptyImage = "img_empty_note",
                                 .emptyText = "笔记列表为空",
                                 .emptyDetail = "随时记录图文，多平台可编辑",
                                 .tapCode = 31026,
                                 .menuCode = 31027}) {
  setAToZSortDisabled(true);
}

// --- Loading ---

ListLoader::Content ZVTypeNoteViewController::sectionsByAge(const ZelvarNoteList& notes,
                                                            int64_t today) {
  ListSections buckets(std::size(kAges));
  for (const ZelvarNotePtr& note : notes) {
    const int64_t before = today - static_cast<int64_t>(note->mtime() / 1000);
    size_t age = 0;
    while (before > kAges[age].mostSecondsBeforeToday) ++age;
    buckets[age].push_back(note);
  }
  ListLoader::Content content;
  for (size_t age = 0; age < buckets.size(); ++age) {
    if (buckets[age].empty()) continue;
    content.sections.push_back(std::move(buckets[age]));
    content.headers.emplace_back(QString(kAges[age].title));
  }
  return content;
}

void ZVTypeNoteViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  load(fetchNotes);
}

void ZVTypeNoteViewController::didLoad(ListLoader::Content& content,
                                       const ListLoader::Status& status) {
  BrowserListViewController::didLoad(content, status);
  if (status.error) tellFailure(status.error, "拉列表失败!");
}

QString ZVTypeNoteViewController::footerViewText() const {
  return QString("%1条笔记").arg(itemCount());
}

// --- Actions ---

void ZVTypeNoteViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                        ui::IndexPath path) {
  if (isEditing()) return BrowserListViewController::didSelectItemAtIndexPath(list, path);
  reportTap();
  if (const auto note = itemAt(path).as<ZelvarNote>()) routes::open(*this, route::Note{note});
}

ZVTypeNoteViewController::DropDownBlocks ZVTypeNoteViewController::actionBlocksForDropDownWithCell(
    ZVBaseListCollectionViewCell&) {
  return {
      {ZVDropDownAction::kDelete, weakly([this] { deleteItemAction(); })},
      {ZVDropDownAction::kStar, weakly([this] { favoriteItemAction(); })},
  };
}

void ZVTypeNoteViewController::deleteItemAction() {
  ZVUIDeleteFilesAction::deleteItems(selectedItems(), *this,
                                     weakly([this](const platform::Error& error) {
                                       if (!error) quitParentViewControllerEditMode();
                                       startLoad(true);  // some may be gone despite an error
                                     }));
}
