#pragma once

#include <QByteArray>
#include <QString>

/// The state of an account's device lock, and what the server advises.
struct AuthexDevLocStatusInfo {
  uint32_t dwDevSetup = 0;
  int8_t cAllowSet = 0;
  QString sProtectInfo;
  QString sWarnTitle;
  QString sWarnMsg;
  uint16_t wWarnInfoType = 0;
  QString sWarnInfo;
  QString sCountryCode;
  QString sPhoneNo;
  uint32_t dwMbPhoneStatus = 0;
  uint16_t wAvailMsgCnt = 0;
  uint16_t wTimeLimit = 0;
  uint16_t wMbGuideType = 0;
  QString sMbGuideMsg;
  uint16_t wMbGuideInfoType = 0;
  QString sMbGuideInfo;
  QByteArray sTransferInfo;
};
