#include "app/shared/actions/ZVUIDeleteFilesAction.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/actions/BatchedRun.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr int kRecycleBinDays = 30;

enum Kind { unknown, photo, video, note, song, folder };
constexpr const char* kTitles[] = {"删除%1个文件", "删除%1张照片", "删除%1个视频",
                                   "删除%1条笔记", "删除%1首音乐", "删除%1个文件夹"};

Kind kindOf(const ZelvarItemPtr& item) {
  const auto* const file = dynamic_cast<const ZelvarFile*>(item.get());
  if (!file) return item->isDir() ? folder : unknown;
  if (isImageFile(*file)) return photo;
  if (isVideoFile(*file)) return video;
  if (isNote(*file)) return note;
  return file->type() == ZelvarFile::audio ? song : unknown;
}

bool isNoteRecord(const ZelvarItemPtr& item) {
  return dynamic_cast<const ZelvarNote*>(item.get()) != nullptr;
}

/// The request can succeed while single notes stay.
void deleteNotes(const ZelvarNoteList& notes, const BatchedRun::Done& done) {
  ZVNoteTaskManager::sharedInstance()->deleteNotes(
      notes, [done](const ZelvarNoteRetList& results, platform::Error error) {
        for (const ZelvarNoteRetPtr& result : results) {
          if (result->retCode() != 0 && !error) {
            error = cloudErrorWithCodeDesc(static_cast<int>(result->retCode()));
          }
        }
        done(error);
      });
}

/// Each request adds what it has deleted to the list.
std::vector<BatchedRun::Request> requestsFor(const ZelvarItemList& items,
                                             const std::shared_ptr<ZelvarItemList>& deleted) {
  const auto noting = [deleted](const ZelvarItemList& batch, BatchedRun::Done done) {
    return [=](const platform::Error& error) {
      if (!error) *deleted << batch;
      done(error);
    };
  };
  const ZelvarUserPtr user = currentLoginUser();
  std::vector<BatchedRun::Request> requests;
  for (auto batch : BatchedRun::split(items, user ? user->maxBatchFileDeleteNumber() : 0)) {
    const ZelvarNoteList notes = actions::itemsOf<ZelvarNote>(batch);
    if (!notes.isEmpty()) {
      requests.push_back([=](BatchedRun::Done done) {
        deleteNotes(notes, noting({notes.begin(), notes.end()}, std::move(done)));
      });
    }
    batch.removeIf(isNoteRecord);
    if (batch.isEmpty()) continue;
    requests.push_back([=](BatchedRun::Done done) {
      base::shared<ZelvarSDK>()->deleteDir(actions::itemsOf<ZelvarDir>(batch),
                                           actions::itemsOf<ZelvarFile>(batch),
                                           noting(batch, std::move(done)));
    });
  }
  return requests;
}

void batchDeleteItems(const ZelvarItemList& items, const actions::Completion& completion) {
  const auto deleted = std::make_shared<ZelvarItemList>();
  const auto requests = requestsFor(items, deleted);
  BatchedRun::start(requests, "删除文件失败：", [=](const BatchedRun::Result& result) {
    if (result.firstError) {
      ZVMessageTip::error(result.failureText("删除失败", "部分文件删除失败"));
    } else {
      ZVMessageTip::success("删除成功");
    }
    if (!deleted->isEmpty()) {
      ZVNotification::postNotificationName(kFileRemovedNotification, deleted);
    }
    if (completion) completion(result.firstError);
  });
}

}  // namespace

QString ZVUIDeleteFilesAction::deleteTitle(const ZelvarItemList& items) {
  if (items.isEmpty()) return {};
  const Kind first = kindOf(items.first());
  const auto isOther = [first](const ZelvarItemPtr& item) { return kindOf(item) != first; };
  const char* const title = std::ranges::any_of(items, isOther) ? "删除%1项" : kTitles[first];
  return QString(title).arg(items.size());
}

QString ZVUIDeleteFilesAction::whetherTheyComeBack(const ZelvarItemList& items) {
  if (std::ranges::any_of(items, isNoteRecord)) return "笔记删除后无法找回";
  return QString("删除文件%1天内可在回收站找回").arg(kRecycleBinDays);
}

void ZVUIDeleteFilesAction::deleteItems(const ZelvarItemList& items, ui::ViewController& page,
                                        actions::Completion completion,
                                        std::function<void()> willDelete) {
  if (items.isEmpty()) return ZVMessageTip::error("请选择要删除的文件！");
  const auto deleteThem = [=] {
    ZVMessageTip::loading({}, false);
    if (willDelete) willDelete();
    batchDeleteItems(items, completion);
  };
  ui::Question{.title = whetherTheyComeBack(items),
               .button = deleteTitle(items),
               .form = ui::Question::warning}
      .ask(deleteThem, &page);
}
