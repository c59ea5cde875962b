#pragma once

#include <gtest/gtest.h>

#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/channel/AuthexDevLockSdk.h"
#include "sdk/login/facade/channel/AuthexRegisterSdk.h"
#include "sdk/login/facade/channel/AuthexRegisterSdk_v2.h"
#include "sdk/login/facade/channel/QRCodeSdk.h"

/// A host that writes down all that the login SDK tells it.
struct RecordingHost : AuthexCallbackProtocol_v2,
                       AuthexLogProtocol_v2,
                       AuthexRegisterCallBackProtocol_v2,
                       AuthexRegisterCallBackProtocol,
                       AuthexDevLockDelegate,
                       QRCodeDelegate {
  using Sdk = AuthexSdk_v2;
  using Error = AuthexErrInfo;

  std::vector<std::string> events;
  // What came with the latest event of its kind.
  int64_t tag = -1;
  QList<MemSig> sigs;
  AuthexUserInfo user;
  Error error;
  QByteArray picture;
  platform::Url link;
  QString account;

  QString lines;
  QList<QVariantMap> records;

  void note(const std::string& event, int64_t of = 0) {
    EXPECT_TRUE(platform::isMainThread()) << event;
    events.push_back(event);
    tag = of;
  }
  void note(const std::string& event, int result, const Error& told, int64_t of = 0) {
    error = told;
    note(event + " " + std::to_string(result), of);
  }

  void log(const char*, const char*, int, const QString& msg) override { lines += msg + '\n'; }
  void loginInfo(const QVariantMap& record) override { records << record; }

  void loginSuccessSig_v2(Sdk&, const QList<MemSig>& told, const AuthexUserInfo& who,
                          int64_t of) override {
    sigs = told;
    user = who;
    note("success", of);
  }
  void loginFailed_v2(Sdk&, int result, const Error& told, int64_t of) override {
    note("failed", result, told, of);
  }
  void SmsVerifyLoginFailed_v2(Sdk&, int result, const Error& told, int64_t of) override {
    note("sms login failed", result, told, of);
  }
  void quickLoginFailed_v2(Sdk&, int result, const Error& told, int64_t of) override {
    note("quick login failed", result, told, of);
  }
  void quickLoginEnd_v2(Sdk&, const platform::Url& told, int64_t of) override {
    link = told;
    note("link", of);
  }
  void showPicture_v2(Sdk&, const QByteArray& told, const QVariantMap& wording,
                      int64_t of) override {
    picture = told;
    note(wording.contains("pic_reason") ? "picture" : "picture without a reason", of);
  }
  void showWebVerify(Sdk&, const QString& url, int64_t of) override {
    note("page " + url.toStdString(), of);
  }
  void inputSmsCode_v2(Sdk&, const AuthexMbPhoneInfo&, int64_t of) override { note("sms", of); }
  void inputSmsCodeError_v2(Sdk&, const Error&, int64_t of) override { note("wrong sms", of); }
  void inputSmsCodeBySmsVerifyLogin_V2(Sdk&, uint16_t, uint16_t, const QString&,
                                       int64_t of) override {
    note("login sms", of);
  }
  void inputSmsCodeErrorBySmsVerifyLogin_V2(Sdk&, const Error&, int64_t of) override {
    note("wrong login sms", of);
  }
  void SmsCodeSuccessBySmsVerifyLogin_V2(Sdk&, int64_t of) override { note("sms accepted", of); }

  void regCheck_secc(bool isFree) override { note(isFree ? "free" : "taken"); }
  void regReqSmsCode_secc(const QString&) override { note("code sent"); }
  void regCheckSmsCode_secc() override { note("code right"); }
  void regCheckSmsCode_codeFailed(const QString&) override { note("code wrong"); }
  void regGetAcctount_pwdFailed(const QString&) override { note("bad password"); }
  void regGetAcctount_secc(const QString&, const QString& number, const QString&) override {
    account = number;
    note("account");
  }
  void regReqSmsCode_needUpSms(const QString& number, const QString&) override {
    note("send to " + number.toStdString());
  }
  void regCheckUpSms_notRecv(uint16_t nextCheck, uint16_t) override {
    note("check again in " + std::to_string(nextCheck));
  }
  void regCheckUpSms_secc() override { note("sms arrived"); }
  void regEmailActivation_secc(const QString&) override { note("activate"); }
  void regStep1_needPic(const QByteArray& told) override { note("picture " + told.toStdString()); }
  void regFailed(int code, const QString& msg) override {
    note("registration failed", code, {.sErrorMsg = msg});
  }
  void regStep1_secc(const QString& text) override { regReqSmsCode_secc(text); }
  void regStep2_secc() override { regCheckSmsCode_secc(); }
  void regStep3_secc(const QString& number, const QString& password) override {
    regGetAcctount_secc(number, number, password);
  }

  void onQueryStatusSucc(uint32_t isOn, const AuthexDevLocStatusInfo&) override {
    note(isOn ? "is on" : "is off");
  }
  void onAskSmsSucc(uint16_t, uint16_t) override { note("code sent"); }
  void onCheckSmsCodeFailed(const Error&) override { note("code wrong"); }
  void onOpenDevLockSucc() override { note("turned on"); }
  void onCloseDevLockSucc() override { note("turned off"); }
  void onDevLockFail(int code, const Error& told) override { note("lock failed", code, told); }

  void showQrPic_succ(const QByteArray& told, uint32_t, uint16_t) override {
    picture = told;
    note("code shown");
  }
  void auth_succ(uint64_t uin) override { note("confirmed by " + std::to_string(uin)); }
  void auth_failed(int result, const QString&) override { note("not confirmed", result, {}); }
  void qrCodeVerify_succ(uint32_t, const QString&) override { note("verified"); }
  void qrCodeVerify_failed(int code, const QString& msg) override {
    note("not verified", code, {.sErrorMsg = msg});
  }
  void qrCodeConfirm_succ(uint32_t, const QString&) override { note("confirmed"); }
  void qrCodeFailed(int code, const QString&) override { note("code failed", code, {}); }
};
