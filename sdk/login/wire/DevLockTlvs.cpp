#include "sdk/login/wire/DevLockTlvs.h"

AuthexTlvPtr DevLockTlv_Factory::initTlvWithTag(uint16_t tag) {
  const AuthexTlvPtr typed =
      makeTagged<Tlv_0x1_CommRsp, Tlv_0x2_AppInfo, Tlv_0x3_DevSetupInfo, Tlv_0x4_MbMobileInfo,
                 Tlv_0x5_SmsConfig, Tlv_0x6_SmsInfo, Tlv_0x7_VerifySmsCode, Tlv_0xE_MbGuideInfo,
                 Tlv_0xF_UnionVerifyInfo>(tag);
  return typed ? typed : std::make_shared<DevLockTlv_Buf>(tag);
}
