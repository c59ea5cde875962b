#include "sdk/login/engine/DeviceTlvs.h"

#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

using Platform = AuthexPlatformInfo;

template <class Record>
AuthexTlvPtr shared(Record record) {
  return std::make_shared<Record>(std::move(record));
}

AuthexTlvPtr unlessEmpty(uint16_t tag, const QByteArray& value) {
  return value.isEmpty() ? nullptr : shared(AuthexTlv_Buff(tag, value));
}

template <class Record>
Record systemAndNetwork(const LoginDevice& device) {
  Record record;
  record.sOs = device.osName;
  record.sOsVer = device.iosVer;
  record.wNetInfo = static_cast<uint16_t>(Platform::netState());
  record.sNetDetail = Platform::crtCarrierName();
  return record;
}

AuthexTlvPtr guidHistory(const Platform& platform) {
  const DeviceGuid::Flags& flags = platform.deviceGuid.flags();
  AuthexTlv_0x128 record;
  record.cNewInstall = flags.cIsNew;
  record.cReadGuid = flags.cIsGetGuid;
  record.cGuidChg = flags.cIsDiff;
  record.cGUIDSrc = flags.cGUIDSrc;
  record.cReadFailFlag = platform.cReadFailFlag;
  record.cDevChgFlag = flags.cDevChgFlag;
  record.deviceType = platform.device.devType;
  record.guid = platform.guid();
  return shared(record);
}

AuthexTlvPtr carrier(const Platform& platform) {
  AuthexTlv_0x141 record;
  record.sOperator = Platform::crtCarrierName();
  record.wNetType = static_cast<uint16_t>(platform.stServerinfo.wHostType());
  return shared(record);
}

AuthexTlvPtr webVerification(const Platform& platform) {
  AuthexTlv_0x191 record;
  record.cCanWebVerify = platform.cCanWebVerify;
  return shared(record);
}

AuthexTlvPtr payment() {
  AuthexTlv_0x201 record;
  record.sPlatform = "ios";
  record.sInstallSource = "1001";
  record.sAcountSys = "kx";
  return shared(record);
}

AuthexTlvPtr wifi() {
  const auto network = Platform::getWifiDic();
  if (!network) return nullptr;
  AuthexTlv_0x202 record;
  record.sBssid = network->bssid;
  record.sSsid = network->ssid;
  return shared(record);
}

}  // namespace

AuthexTlvPtr deviceTlv(uint16_t tag) {
  const Platform& platform = *Platform::shared();
  switch (tag) {
    case 0x124:
      return shared(systemAndNetwork<AuthexTlv_0x124>(platform.device));
    case 0x128:
      return guidHistory(platform);
    case 0x141:
      return carrier(platform);
    case 0x145:
      return shared(AuthexTlv_Buff(tag, platform.guid()));
    case 0x16E:
      return shared(AuthexTlv_Buff(tag, platform.device.devName.toUtf8()));
    case 0x187:
      return unlessEmpty(tag, platform.device.sMacInfo);
    case 0x190:
      return unlessEmpty(tag, platform.device.sVendorID);
    case 0x191:
      return webVerification(platform);
    case 0x201:
      return payment();
    case 0x202:
      return wifi();
    default:
      return nullptr;
  }
}

AuthexTlvPtr ksidTlv(const QString& account) {
  const QByteArray ksid = Platform::shared()->ksidForUser(account);
  authexTrace("ksid is %lu", ksid.size());
  return unlessEmpty(0x108, ksid);
}

QRCodeTlv_22 qrApplicationTlv(uint32_t appid, uint32_t subAppid) {
  const Platform& platform = *Platform::shared();
  QRCodeTlv_22 record;
  record.dwSSOVer = LoginDevice::authexBigVer;
  record.dwAppID = appid;
  record.dwSubAppID = subAppid;
  record.guid = platform.guid();
  record.sAppName = record.sAppSig = platform.device.appMainBundleIndentify;
  record.sAppVer = platform.device.appBundleShortVersionString;
  return record;
}

QRCodeTlv_31 qrSystemTlv() {
  return systemAndNetwork<QRCodeTlv_31>(Platform::shared()->device);
}
