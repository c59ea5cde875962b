#include "sdk/cloud/net/xpCloudUserNetService.h"

#include "sdk/cloud/net/Logger.h"

namespace {

std::shared_ptr<const zelvar::xpUserInfo> record(const zelvar::DiskUserInfoGetMsgRsp& response,
                                                 const cloud::Login& login) {
  return std::make_shared<const zelvar::xpUserInfo>(
      zelvar::xpUserInfo{.uin = response.has_uin() ? response.uin() : login.uin,
                         .nickname = response.nickname(),
                         .logo = response.logo(),
                         .mainkey = {response.main_dirkey()},
                         .total_space = response.total_space(),
                         .used_space = response.used_space(),
                         .pwdOpen = response.pwd_open(),
                         .filepath_max_len = response.filepath_max_len(),
                         .filename_max_len = response.filename_max_len(),
                         .dir_level_max = response.dir_level_max(),
                         .maxBatchDirDeleteNumber = response.max_batch_dir_delete_number(),
                         .maxBatchFileDeleteNumber = response.max_batch_file_delete_number(),
                         .maxBatchDirMoveNumber = response.max_batch_dir_move_number(),
                         .maxBatchFileMoveNumber = response.max_batch_file_move_number(),
                         .maxBatchDirRestoreNumber = response.max_batch_dir_restore_number(),
                         .maxBatchFileRestoreNumber = response.max_batch_file_restore_number(),
                         .maxBatchDirClearNumber = response.max_batch_dir_clear_number(),
                         .maxBatchFileClearNumber = response.max_batch_file_clear_number(),
                         .serverTime = response.server_time(),
                         .startTime = response.start_time(),
                         .endTime = response.end_time(),
                         .imageUrl = response.image_url(),
                         .flashClickEnable = response.flash_click_enable(),
                         .flashTargetUrl = response.flash_target_url(),
                         .flashDuration = response.flash_duration(),
                         .appRecommendationUrl = response.app_recommendation_url(),
                         .helpUrl = response.help_url(),
                         .kxOfflineDetailUrl = response.kx_offline_detail_url(),
                         .agreementUrl = response.agreement_url(),
                         .pwdForgetUrl = response.pwd_forget_url(),
                         .pluginSwitch = response.plugin_switch()});
}

}  // namespace

void xpCloudUserNetService::sendRecv(Block callback) {
  const xpZelvarSDKContext::ScreenSize screen = cloud::context()->getScreenSize();
  auto request = std::make_unique<zelvar::DiskUserInfoGetMsgReq>();
  request->set_screen_width(static_cast<uint32_t>(screen.width));
  request->set_screen_height(static_cast<uint32_t>(screen.height));
  request->set_extra_22(true);

  const cloud::Login login = cloud::currentLogin();
  xpNetService::sendRecv(
      command, std::move(request),
      [login, callback = std::move(callback)](int code, const auto& response) {
        if (code != 0) {
          cloud::Logger() << "xpCloudUserNetService::sendRecv - "
                          << "errorcode:" << code << std::endl;
          return callback(code, nullptr);
        }
        cloud::Logger() << "xpCloudUserNetService::sendRecv - "
                        << "nickname:" << response->nickname()
                        << ",root_dir:" << cloud::Dirkey{response->root_dirkey()}
                        << ",main_dir:" << cloud::Dirkey{response->main_dirkey()} << std::endl;
        callback(0, record(*response, login));
      },
      login);
}
