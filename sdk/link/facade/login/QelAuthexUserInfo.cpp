#include "sdk/link/facade/login/QelAuthexUserInfo.h"

std::shared_ptr<QelAuthexUserInfo> QelAuthexUserInfo::from(const QVariant& value) {
  return platform::FieldValue<std::shared_ptr<QelAuthexUserInfo>>::fromVariant(value);
}

const platform::RecordTable& QelAuthexUserInfo::fields() {
  using platform::field;
  using Self = QelAuthexUserInfo;
  static const auto table = platform::RecordTable::of<Self>(
      "QelAuthexUserInfo", nullptr,
      {field<&Self::dwUserUin>("dwUserUin"), field<&Self::sUserMainAccount>("sUserMainAccount"),
       field<&Self::wFaceId>("wFaceId"), field<&Self::cAge>("cAge"),
       field<&Self::cGender>("cGender"), field<&Self::sNickName>("sNickName"),
       field<&Self::sFaceUrl>("sFaceUrl")});
  return table;
}
