#include "sdk/login/wire/QRCodeTlvs.h"

AuthexTlvPtr QRCodeTlvFactory::initTlvWithTag(uint16_t tag) {
  if (tag == 17 || tag == 51 || tag == 102) return std::make_shared<QRCodeTlv_Sig>(tag);
  const AuthexTlvPtr typed =
      makeTagged<QRCodeTlv_2, QRCodeTlv_4, QRCodeTlv_22, QRCodeTlv_23, QRCodeTlv_24, QRCodeTlv_25,
                 QRCodeTlv_27, QRCodeTlv_28, QRCodeTlv_29, QRCodeTlv_30, QRCodeTlv_31>(tag);
  return typed ? typed : std::make_shared<AuthexTlv>(tag);
}
