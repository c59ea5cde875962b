// Models of the account, its settings and its clipboard.

#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/net/xpUserInfo.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"

namespace facade {
namespace {

QVariantMap switchesOf(const zelvar::KeyValueInfo& info) {
  QVariantMap switches;
  for (const zelvar::CloudConfigItem& item : info.items()) {
    const QString key = toText(item.key());
    const QString value = toText(item.value());
    if (!key.isNull() && !value.isNull()) switches[key] = value;
  }
  return switches;
}

ZelvarClipBoardItemPtr clipOf(const zelvar::ClipBoardItem& item) {
  auto clip = std::make_shared<ZelvarClipBoardItem>();
  clip->setType(item.type());
  clip->setContent(toText(item.content()));
  return clip;
}

}  // namespace

ZelvarUserPtr userWithUserInfo(const zelvar::xpUserInfo& info) {
  auto user = std::make_shared<ZelvarUser>();
  user->setUin(static_cast<int64_t>(info.uin));
  user->setName(toText(info.nickname));
  user->setLogo(toText(info.logo));
  user->setMainkey(toData(info.mainkey.bytes));
  user->setTotal_space(info.total_space);
  user->setUsed_space(info.used_space);
  user->setPwdOpen(info.pwdOpen);
  user->setFilepath_max_len(info.filepath_max_len);
  user->setFilename_max_len(info.filename_max_len);
  user->setDir_level_max(info.dir_level_max);
  user->setMaxBatchDirDeleteNumber(info.maxBatchDirDeleteNumber);
  user->setMaxBatchFileDeleteNumber(info.maxBatchFileDeleteNumber);
  user->setMaxBatchDirMoveNumber(info.maxBatchDirMoveNumber);
  user->setMaxBatchFileMoveNumber(info.maxBatchFileMoveNumber);
  user->setMaxBatchDirRestoreNumber(info.maxBatchDirRestoreNumber);
  user->setMaxBatchFileRestoreNumber(info.maxBatchFileRestoreNumber);
  user->setMaxBatchDirClearNumber(info.maxBatchDirClearNumber);
  user->setMaxBatchFileClearNumber(info.maxBatchFileClearNumber);
  user->setServerTime(info.serverTime);
  user->setStartTime(info.startTime);
  user->setEndTime(info.endTime);
  user->setImageUrl(toText(info.imageUrl));
  user->setFlashClickEnable(info.flashClickEnable);
  user->setFlashTargetUrl(toText(info.flashTargetUrl));
  user->setFlashDuration(info.flashDuration);
  user->setKxOfflineDetailUrl(toText(info.kxOfflineDetailUrl));
  user->setHelpUrl(toText(info.helpUrl));
  user->setAppRecommendationUrl(toText(info.appRecommendationUrl));
  user->setPwdForgetUrl(toText(info.pwdForgetUrl));
  user->setAgreementUrl(toText(info.agreementUrl));
  user->setPluginSwitch(info.pluginSwitch);
  return user;
}

ZelvarOrganizationPtr orgaWithGroupInfo(const zelvar::xpGroupInfo& info) {
  auto organization = std::make_shared<ZelvarOrganization>();
  organization->setGroupId(static_cast<int64_t>(info.groupId));
  organization->setMainkey(toData(info.mainkey.bytes));
  organization->setTotal_space(info.total_space);
  organization->setUsed_space(info.used_space);
  organization->setLogo(toText(info.logo));
  return organization;
}

ZelvarCloudConfigPtr configWithConfigGetRsp(const zelvar::DiskConfigGetMsgRsp& response) {
  auto config = std::make_shared<ZelvarCloudConfig>();
  const zelvar::SharePath& sharing = response.share_path();
  config->setZvShareToKXFlag(sharing.share_to_kx());
  config->setZvShareToGXFlag(sharing.share_to_gx());
  config->setZvShareToGXFriendFlag(sharing.share_to_gx_friend());
  config->setZvShareToTovraFlag(sharing.share_to_tovra());
  config->setZvShareToOtherFlag(sharing.share_to_other());
  config->setZvAppStoreGradeOpen(response.client_param_flag().app_store_grade_open());
  config->setHide_activity(response.user_info().hide_activity());
  config->setPreviewMinFileSize(response.document_processor().preview_min_file_size());
  config->setKeyValueInfo(switchesOf(response.key_value_info()));
  return config;
}

ZelvarClipBoardMsgPtr ClipBoardMsgFromCppStruct(const zelvar::ClipBoardMsgInfo& info) {
  auto message = std::make_shared<ZelvarClipBoardMsg>();
  message->setDeviceID(toText(info.device_id()));
  message->setCtime(info.create_time());
  message->setDesc(toText(info.description()));
  message->setItems(modelsOf(info.items(), clipOf));
  return message;
}

}  // namespace facade
