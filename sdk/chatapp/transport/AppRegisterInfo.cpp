#include "sdk/chatapp/transport/AppRegisterInfo.h"

using platform::field;
using platform::RecordTable;

const RecordTable& AppRegisterInfo::fields() {
  using Self = AppRegisterInfo;
  static const auto table =
      RecordTable::of<Self>("AppRegisterInfo", nullptr,
                            {
                                field<&Self::appAddedByUser>("added"),
                                field<&Self::appID>("appID"),
                                field<&Self::appIdentifier>("appIdentifier"),
                                field<&Self::appName>("appName"),
                                field<&Self::appName4ZhTw>("appName4ZhTw"),
                                field<&Self::appName4EnUs>("appName4EnUs"),
                                field<&Self::appDescription>("description"),
                                field<&Self::appDescription4EnUs>("description4EnUs"),
                                field<&Self::appDescription4ZhTw>("description4ZhTw"),
                                field<&Self::appInstallUrl>("appurl"),
                                field<&Self::needUpdateInfo>("needUpdateInfo"),
                                field<&Self::needUpdateIcon>("needUpdateIcon"),
                                field<&Self::needUpdateWatermark>("needUpdateWaterMark"),
                                field<&Self::appInfoVer>("appInfoVer"),
                                field<&Self::appIconUrl>("appiconurl"),
                                field<&Self::appWatermarkUrl>("appwatermarkurl"),
                                field<&Self::lastUpdateInfoTime>("lastUpdateInfoTime"),
                                field<&Self::lastUpdateWatermarkTime>("lastUpdateWatermarkTime"),
                                field<&Self::lastUpdateIconTime>("lastUpdateIconTime"),
                                field<&Self::appTypeList>("apptypelist"),
                                field<&Self::appDevInfo>("appdevinfo"),
                                field<&Self::appInfoFlag>("appinfoflag"),
                                field<&Self::appUpdateVersion>("appupdateversion"),
                                field<&Self::appCanShowNew>("appcanshownew"),
                                field<&Self::isNewApp>("isnewapp"),
                                field<&Self::appDownloadUrl>("appdownloadurl"),
                                field<&Self::appDownloadUrlMD5>("appdownloadurlmd5"),
                                field<&Self::nextUpdateInfoTime>("nextupdateinfotime"),
                            });
  return table;
}

const RecordTable& AppSettingItem::fields() {
  using Self = AppSettingItem;
  static const auto table =
      RecordTable::of<Self>("AppSettingItem", nullptr,
                            {
                                field<&Self::appID>("appID"),
                                field<&Self::openID>("openID"),
                                field<&Self::flag>("flag"),
                                field<&Self::appAddedByUser>("appAddedByUser"),
                            });
  return table;
}
