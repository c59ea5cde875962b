#include "app/features/settings/debug/TZDebugViewController.h"

#include "app/common/device/ZVUtil.h"
#include "app/features/settings/LogSharing.h"
#include "app/features/settings/debug/ServerSettings.h"
#include "app/features/settings/debug/TZLogViewController.h"
#include "app/features/settings/debug/ZVPhotoGenMgr.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/reports/CrashReportHelper.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/text/TextField.h"

namespace {

constexpr int64_t kDefaultPhotoCount = 100;

void reportLog() {
  CloudSettingManager::uploadLogRequest("主动上报", CrashReportHelper::shareInstance()->attachLog(),
                                        {});
  ZVMessageTip::success("LOG已上报到服务器");
}

void genPhoto() {
  const auto question = ui::Alert::make("生成照片", "请输入生成的照片数量");
  const auto field = question->addTextField(QString::number(kDefaultPhotoCount));
  question->addCancel("取消");
  question->addButton("确定", ui::AlertButton::normal, [field] {
    const int64_t count = field->text().toLongLong();
    const auto notice = ui::Alert::make({}, "已经开始异步生成图片");
    notice->addCancel("确定");
    notice->show();
    ZVPhotoGenMgr::startGenPhoto(count != 0 ? count : kDefaultPhotoCount);
  });
  question->show();
}

}  // namespace

auto TZDebugViewController::menus() -> std::vector<Entry> {
  return {
      {ZVUtil::getPUV()},
      {"QEL服务器设置", [this] { ui::push<TZServerSettingViewController>(*this); }},
      {"上传服务器设置", [this] { ui::push<TZUploadSdkSettingViewController>(*this); }},
      {"查看LOG", [this] { ui::push<TZLogViewController>(*this); }},
      {"上报LOG", reportLog},
      {"KX或Gabblo发送LOG", [this] { settings::shareLog(*this); }},
      {"生成随机照片", genPhoto},
      {"UI调试器"},
      {"Ovik调试器"},
  };
}
