#include "app/shared/share/qrcode/ZVQRCodeInfo.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/share/qrcode/ZVQRCodeHandler.h"

namespace {

platform::Error noCode() {
  return cloudErrorWithCodeDesc(90000000, "无法生成二维码");
}

}  // namespace

void ZVQRCodeInfo::reloadQRCodeInfo(Completion completion) {
  if (isLoadingLink_) return;
  if (qrFiles_.isEmpty()) return completion(noCode());
  isLoadingLink_ = true;
  ZVShareObject::fetchShareObject(
      qrFiles_, ZVShareObject::kLink,
      weakly([this, completion](const ZVShareObject& object, const platform::Error& error) {
        isLoadingLink_ = false;
        shareObj_ = object;
        completion(error ? error : encodeLink());
      }));
}

platform::Error ZVQRCodeInfo::encodeLink() {
  const ui::Image code = ZVQRCodeHandler::encodeText(shareObj_.url, kQRCodeImageSize);
  if (!code) return noCode();
  qrCodeImage_ = code;
  return {};
}
