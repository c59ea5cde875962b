#pragma once

#include <cstdint>
#include <map>
#include <string>

/// Who the link is signed in as, and under which keys an account's texts are kept. The numbers are
/// stored and must stay.

enum class QelLoginType : int32_t {
  Nonlogin = 0,
  Authex = 1,
  Gabblo = 2,
  KX = 3,
  Anonymous = 4,
  WID = 5,
  Ctlogin = 6,
  Extension = 7,
};

enum class QelLoginState : int32_t { OffLine = 0, Online = 1, Logining = 2, Logouting = 3 };

/// Values are bytes; numbers and flags stand as decimal text, times as seconds since 1970.
enum class QelLoginInfoType : int32_t {
  LoginType = 0,
  LoginState = 1,
  Uin = 2,
  Uid = 3,
  Suid = 4,
  Password = 5,
  IsPasswordMD5 = 6,
  ForceVerifyPwd = 9,
  SigBitmap = 10,
  QuickLoginUrl = 11,
  Account = 12,
  OAuthCode = 13,
  OpenId = 14,
  RefreshToken = 15,
  TokenGenerateTime = 16,
  TokenExpireTime = 17,
  IsRegister = 18,
  ExtraData = 19,
  UserInfo = 21,
  A2 = 22,
  St = 23,
  SKey = 24,
  VKey = 25,
  StWeb = 26,
  StKey = 27,
  EncryptedA2 = 28,
  B2 = 29,
  B2Key = 30,
  /// Six texts and a number of the chat app's profile.
  Profile0 = 32,
  ProfileByte = 38,
  AccessToken = 39,
  AccessTokenExpireTime = 40,
};

using QelLoginInfo = std::map<QelLoginInfoType, std::string>;

/// The names that logs show: "unknown" for a type without one, empty for a state without one.
const char* ToString(QelLoginType type);
const char* ToString(QelLoginState state);
