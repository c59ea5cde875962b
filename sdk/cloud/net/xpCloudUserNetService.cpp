#include "sdk/cloud/net/xpCloudUserNetService.h"

#include "sdk/cloud/net/Logger.h"

namespace {

std::shared_ptr<const zelvar::xpUserInfo> record(const zelvar::DiskUserInfoGetMsgRsp& reply,
                                                 const cloud::Login& login) {
  return std::make_shared<const zelvar::xpUserInfo>(
      zelvar::xpUserInfo{.uin = reply.has_uin() ? reply.uin() : login.uin,
                         .nickname = reply.nickname(),
                         .logo = reply.logo(),
                         .mainkey = {reply.main_dirkey()},
                         .total_space = reply.total_space(),
                         .used_space = reply.used_space(),
                         .pwdOpen = reply.pwd_open(),
                         .filepath_max_len = reply.filepath_max_len(),
                         .filename_max_len = reply.filename_max_len(),
                         .dir_level_max = reply.dir_level_max(),
                         .maxBatchDirDeleteNumber = reply.max_batch_dir_delete_number(),
                         .maxBatchFileDeleteNumber = reply.max_batch_file_delete_number(),
                         .maxBatchDirMoveNumber = reply.max_batch_dir_move_number(),
                         .maxBatchFileMoveNumber = reply.max_batch_file_move_number(),
                         .maxBatchDirRestoreNumber = reply.max_batch_dir_restore_number(),
                         .maxBatchFileRestoreNumber = reply.max_batch_file_restore_number(),
                         .maxBatchDirClearNumber = reply.max_batch_dir_clear_number(),
                         .maxBatchFileClearNumber = reply.max_batch_file_clear_number(),
                         .serverTime = reply.server_time(),
                         .startTime = reply.start_time(),
                         .endTime = reply.end_time(),
                         .imageUrl = reply.image_url(),
                         .flashClickEnable = reply.flash_click_enable(),
                         .flashTargetUrl = reply.flash_target_url(),
                         .flashDuration = reply.flash_duration(),
                         .appRecommendationUrl = reply.app_recommendation_url(),
                         .helpUrl = reply.help_url(),
                         .kxOfflineDetailUrl = reply.kx_offline_detail_url(),
                         .agreementUrl = reply.agreement_url(),
                         .pwdForgetUrl = reply.pwd_forget_url(),
                         .pluginSwitch = reply.plugin_switch()});
}

}  // namespace

void xpCloudUserNetService::sendRecv(Block answer) {
  const xpZelvarSDKContext::ScreenSize screen = cloud::context()->getScreenSize();
  auto request = std::make_unique<zelvar::DiskUserInfoGetMsgReq>();
  request->set_screen_width(static_cast<uint32_t>(screen.width));
  request->set_screen_height(static_cast<uint32_t>(screen.height));
  request->set_extra_22(true);

  const cloud::Login login = cloud::currentLogin();
  xpNetService::sendRecv(
      command, std::move(request),
      [login, answer = std::move(answer)](int code, const auto& reply) {
        if (code != 0) {
          cloud::Logger() << "xpCloudUserNetService::sendRecv - "
                          << "errorcode:" << code << std::endl;
          return answer(code, nullptr);
        }
        cloud::Logger() << "xpCloudUserNetService::sendRecv - "
                        << "nickname:" << reply->nickname()
                        << ",root_dir:" << cloud::Dirkey{reply->root_dirkey()}
                        << ",main_dir:" << cloud::Dirkey{reply->main_dirkey()} << std::endl;
        answer(0, record(*reply, login));
      },
      login);
}
