#include "sdk/login/store/AuthexUserInfo.h"

#include "sdk/login/store/log/AuthexLog.h"

using platform::field;

const platform::RecordTable& AuthexUserInfo::fields() {
  using User = AuthexUserInfo;
  static const auto table = platform::RecordTable::of<User>(
      "AuthexUserInfo", nullptr,
      {field<&User::sUserMainAccount>("sUserMainAccount"), field<&User::sNickName>("sNickName"),
       field<&User::dwUserUin>("dwUserUin"), field<&User::wFaceId>("wFaceId"),
       field<&User::cAge>("cAge"), field<&User::cGender>("cGender"),
       field<&User::sFaceUrl>("sFaceUrl")});
  return table;
}

QString AuthexUserInfo::description() const {
  return authexFormat(
      " MainAccount:%@ dwUserUin:%u wFaceId:%u cAge:%u cGender:%u sNickName:%@ sFaceUrl:%@",
      {sUserMainAccount, dwUserUin, wFaceId, cAge, cGender, sNickName, sFaceUrl});
}
