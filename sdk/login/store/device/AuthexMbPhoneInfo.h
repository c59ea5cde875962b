#pragma once

#include <QString>

/// The phone that protects an account, told to the host when a login needs an SMS code.
struct AuthexMbPhoneInfo {
  QString sProtectInfo;
  QString sCountryCode;
  QString sPhoneNo;
  uint32_t dwMbPhoneStatus = 0;
  uint16_t wAvailMsgCnt = 0;
  uint16_t wTimeLimit = 0;  // seconds until the next SMS
  uint16_t wMbGuideType = 0;
  QString sMbGuideMsg;
  uint16_t wMbGuideInfoType = 0;
  QString sMbGuideInfo;
  QString sUnionVerifyUrl;
  uint8_t ucBackMobileState = 0;
  QString sBakCountryCode;
  QString sBakMobile;
};
