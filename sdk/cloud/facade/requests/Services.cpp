// Office documents, archives, activities, feedback, updates and statistics.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"

using namespace facade;

namespace {

/// Null when there is none.
template <class Activity, class Items>
std::shared_ptr<Activity> firstActivityOf(const Items& items) {
  if (items.empty()) return nullptr;
  auto activity = std::make_shared<Activity>();
  activity->setActId(items[0].act_id());
  activity->setUrlStr(toText(items[0].url()));
  activity->setStartTime(items[0].start_time());
  activity->setEndTime(items[0].end_time());
  return activity;
}

auto activitiesOf(const zelvar::ZelvarActGetActivityMsgRsp& response) {
  const auto bar = firstActivityOf<ZelvarYellowBarActivity>(response.yellow_bars());
  if (bar) {
    bar->setMessage(toText(response.yellow_bars(0).message()));
    bar->setImageUrl(toText(response.yellow_bars(0).image_url()));
    bar->setBarTitle(toText(response.yellow_bars(0).bar_title()));
  }
  return std::tuple(firstActivityOf<ZelvarActivity>(response.activities()), bar);
}

ZelvarUpdateInfoPtr updateOf(const zelvar::AutoUpdateGetUpdateVersionRspMsg& response) {
  auto update = std::make_shared<ZelvarUpdateInfo>();
  update->setLatestVersion(response.latest_version());
  update->setVersionName(toText(response.version_name()));
  update->setUpdateType(response.update_type());
  update->setVersionDesc(toText(response.version_desc()));
  update->setShowDialog(response.show_dialog());
  update->setDownloadUrl(toText(response.download_url()));
  return update;
}

}  // namespace

void ZelvarSDK::fetchOfficeAuthCode(const QString& text, Block<QString> block) {
  core().fetchOfficeAuthCode(utf8(text), converting(std::move(block), toText));
}

void ZelvarSDK::fetchNewOfficeFileInfo(
    const ZelvarFilePtr& file, const QString& appid,
    std::function<void(ZelvarFilePtr, bool, uint32_t, Error)> block) {
  const auto deliver = [](const auto& block, const zelvar::FileItem* item, bool updated,
                          uint32_t delay, int code) {
    if (code != 0) return fail(block, code);
    block(item ? fileWithFileItem(*item) : nullptr, updated, delay, {});
  };
  core().fetchNewOfficeFileInfo(fileItemOf(*file), utf8(appid), calling(std::move(block), deliver));
}

void ZelvarSDK::decompressFile(const ZelvarFilePtr& archive, const ZelvarDirPtr& destDir,
                               StatusBlock block, const QString& requestName) {
  core().decompressFile(fileItemOf(*archive), dirItemOf(*destDir),
                        changing(status(std::move(block))), utf8(requestName));
}

void ZelvarSDK::queryDecompress(const ZelvarFilePtr& archive,
                                Block<QByteArray, uint32_t, uint32_t, uint32_t, uint32_t> block) {
  core().queryDecompress(fileItemOf(*archive), converting(std::move(block), [](const auto& job) {
                           return std::tuple(toData(job.dst_dirkey()), job.extra_2(), job.extra_3(),
                                             job.extra_4(), job.state());
                         }));
}

void ZelvarSDK::fetchActivity(Block<ZelvarActivityPtr, ZelvarYellowBarActivityPtr> block) {
  core().fetchActivity(converting(std::move(block), activitiesOf));
}

void ZelvarSDK::fetchActivityRedDot(Block<bool> block) {
  core().fetchActivityRedDot(converting(std::move(block), std::identity()));
}

void ZelvarSDK::setActivityRedDot(StatusBlock block) {
  core().setActivityRedDot(status(std::move(block)));
}

void ZelvarSDK::userFeedBack(const QString& text, Block<QString> block) {
  core().userFeedBack(utf8(text), converting(std::move(block), toText));
}

void ZelvarSDK::checkUpdate(bool flag, bool jailBreak, const QString& systemVersion,
                            Block<ZelvarUpdateInfoPtr> block) {
  core().checkUpdate(flag, jailBreak, utf8(systemVersion), converting(std::move(block), updateOf));
}

void ZelvarSDK::statisticsReport(const ZelvarModelList& rows, StatusBlock block) {
  core().statisticsReport(convertToCppStruct(rows), status(std::move(block)));
}
