#pragma once

#include <QMap>

#include "sdk/login/wire/AuthexTlv.h"

/// The typed records of login replies that carry tickets, account data and servers.

/// The server's clock in seconds, and the client's address as the server sees it.
struct ServerView : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  uint16_t wDataVer = 0;
  uint32_t dwTime = 0;
  uint32_t dwClientIP = 0;
  uint16_t wClientPort = 0;
  void fields(Fields& f) override {
    f(wDataVer, dwTime, dwClientIP, wClientPort, field::reserved());
  }
};
struct AuthexTlv_0x17 : Tagged<0x17, ServerView> {};
struct AuthexTlv_0x130 : Tagged<0x130, ServerView> {};

/// The number of the account that the user named.
struct AuthexTlv_0x113 : Tagged<0x113> {
  uint32_t dwUin = 0;
  uint16_t wNameTag = 0;
  QString sName;
  void fields(Fields& f) override { f(dwUin, wNameTag, sName); }
};

/// The main name of the account.
struct AuthexTlv_0x118 : Tagged<0x118> {
  uint32_t dwFlag = 0;
  QString sName;
  void fields(Fields& f) override { f(dwFlag, field::count8(sName)); }
};

/// Who the user is.
struct AuthexTlv_0x11a : Tagged<0x11a> {
  uint16_t wFaceId = 0;
  uint8_t cAge = 0;
  uint8_t cGender = 0;
  QString sNickName;
  void fields(Fields& f) override { f(wFaceId, cAge, cGender, field::count8(sNickName)); }
};

/// A ticket with its key for another application.
struct AuthexTlv_0x11d : Tagged<0x11d> {
  uint32_t dwAppid = 0;
  QByteArray acSigKey;
  QByteArray acSig;
  void fields(Fields& f) override { f(dwAppid, field::fixed(acSigKey), acSig); }
};

/// The life in seconds and the priority of an application's tickets.
struct AuthexTlv_0x11f : Tagged<0x11f> {
  uint32_t dwExchangeTime = 0;
  uint32_t dwPriority = 0;
  void fields(Fields& f) override { f(dwExchangeTime, dwPriority, field::constant<uint16_t>()); }
};

/// The open identity, and the open key in acSigBuff.
struct AuthexTlv_0x125 : Tagged<0x125, AuthexTlv_Buff> {
  QByteArray openId;
  void fields(Fields& f) override { f(openId, acSigBuff); }
};

/// The access token.
struct AuthexTlv_0x132 : Tagged<0x132> {
  QByteArray accessToken;
  uint32_t dwExpireTime = 0;
  QByteArray openId;
  void fields(Fields& f) override { f(accessToken, dwExpireTime, openId); }
};

/// How long tickets are valid, by the tag that carries them.
struct AuthexTlv_0x138 : Tagged<0x138> {
  struct Lifetime {
    uint16_t tag = 0;
    uint32_t seconds = 0;
    void fields(Fields& f) { f(tag, seconds, field::constant<uint32_t>()); }
  };
  std::vector<Lifetime> lifetimes;
  void fields(Fields& f) override { f(field::list<uint32_t>(lifetimes)); }
};

/// The next login server.
struct AuthexTlv_0x140 : Tagged<0x140> {
  uint16_t wDataVer = 0;
  QString sLoginHost;
  uint16_t wHostPort = 0;
  void fields(Fields& f) override { f(wDataVer, sLoginHost, wHostPort, field::reserved()); }
};

/// Asks for the log: bit i for the day i days back. cNet 0: on any network, 1: on Wi-Fi.
struct AuthexTlv_0x150 : Tagged<0x150> {
  uint32_t dwBitmap = 0;
  int8_t cNet = 0;
  void fields(Fields& f) override { f(dwBitmap, cNet); }
};

/// The next login server of each transport.
struct AuthexTlv_0x173 : Tagged<0x173> {
  QString sBinHost;
  uint16_t wBinPort = 0;
  QString sHttpHost;
  uint16_t wHttpPort = 0;
  void fields(Fields& f) override;
};

/// Whether the account has a password.
struct AuthexTlv_0x186 : Tagged<0x186> {
  uint8_t cVer = 0;
  uint8_t cFlag = 0;
  void fields(Fields& f) override { f(cVer, cFlag); }
};

/// The pay token.
struct AuthexTlv_0x199 : Tagged<0x199> {
  QByteArray openId;
  QByteArray payToken;
  void fields(Fields& f) override { f(openId, payToken); }
};

/// The PF value with its key.
struct AuthexTlv_0x200 : Tagged<0x200> {
  QByteArray PF;
  QByteArray PFKey;
  void fields(Fields& f) override { f(PF, PFKey); }
};

/// Keys by domain; empty ones are not kept.
struct AuthexTlv_0x512 : Tagged<0x512> {
  QMap<QString, QByteArray> pskeyDict;
  QMap<QString, QByteArray> pt4tokenDict;
  void fields(Fields& f) override;
};
