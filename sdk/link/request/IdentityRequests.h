#pragma once

#include <string>

#include "sdk/link/core/QelLoginTypes.h"
#include "sdk/link/request/QelKeyAgreement.h"
#include "sdk/link/request/QelReportingRequest.h"

/// The commands that obtain, renew and give up who the link speaks for.

class QelGetUidCallback : public QelRequestCallback {
 public:
  void didRequestTimeout() override;
  virtual void didGetUidSuccess(const QelLoginInfo& info) = 0;
  virtual void didGetUidFail(const QelErrorInfos& info) = 0;
};

class QelGetWidCallback : public QelRequestCallback {
 public:
  void didRequestTimeout() override;
  virtual void didGetWidSuccess(int64_t wid, const std::string& b2, const std::string& b2Key) = 0;
  virtual void didGetWidFail(const QelErrorInfos& info) = 0;
};

class QelGetTokenCallback : public QelRequestCallback {
 public:
  void didRequestTimeout() override;
  /// The time is in seconds since 1970. Both are empty when the server gave no access token.
  virtual void didGetTokenSuccess(const std::string& token, int64_t expireTime) = 0;
  virtual void didGetTokenFail(const QelErrorInfos& info) = 0;
};

/// Time-outs arrive as failures in the three below.
class QelLogoutCallback : public QelRequestCallback {
 public:
  virtual void didLogoutSuccess() = 0;
  virtual void didLogoutFail(const QelErrorInfos& info) = 0;
};

class QelBindCallback : public QelRequestCallback {
 public:
  virtual void didBindSuccess() = 0;
  virtual void didBindFail(const QelErrorInfos& info) = 0;
};

class QelUnbindCallback : public QelRequestCallback {
 public:
  virtual void didUnbindSuccess() = 0;
  virtual void didUnbindFail(const QelErrorInfos& info) = 0;
};

/// What both commands that obtain a uid do alike: how they end.
class QelUidRequest
    : public QelReportingRequest<QelGetUidCallback, &QelGetUidCallback::didGetUidFail> {
 protected:
  QelUidRequest(int64_t seqNo, QelContext* context);

  void tellSuccess(QelGetUidCallback& receiver) override { receiver.didGetUidSuccess(info_); }

  QelLoginInfo info_;
};

/// The account behind an authorisation of the chat app, with a ticket for it.
class QelGetUidRequest final : public QelUidRequest {
 public:
  QelGetUidRequest(int64_t seqNo, QelContext* context);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  std::string reportName() const override;
};

class QelGetAnonymUidRequest final : public QelUidRequest {
 public:
  QelGetAnonymUidRequest(int64_t seqNo, QelContext* context);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  std::string reportName() const override;

 private:
  QelKeyAgreement agreement_;
};

/// The number of this installation, with a ticket for it.
class QelGetWidRequest final
    : public QelReportingRequest<QelGetWidCallback, &QelGetWidCallback::didGetWidFail> {
 public:
  QelGetWidRequest(int64_t seqNo, QelContext* context, int64_t currentWid);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  void tellSuccess(QelGetWidCallback& receiver) override {
    receiver.didGetWidSuccess(newWid_, b2_, b2Key_);
  }

 private:
  const int64_t currentWid_;
  QelKeyAgreement agreement_;
  int64_t newWid_ = 0;
  std::string b2_;
  std::string b2Key_;
};

/// A new access token for the refresh token.
class QelGetTokenRequest final
    : public QelReportingRequest<QelGetTokenCallback, &QelGetTokenCallback::didGetTokenFail> {
 public:
  QelGetTokenRequest(int64_t seqNo, QelContext* context);

 protected:
  bool initPackerParam() override;
  void handleResponse(Response& response) override;
  void tellSuccess(QelGetTokenCallback& receiver) override {
    receiver.didGetTokenSuccess(token_, expireTime_);
  }

 private:
  std::string token_;
  int64_t expireTime_ = 0;
};

/// Speaks for the login that it was made in, also when that is gone here before the server hears of
/// its end. A refusal says nothing about the login that has followed.
class QelLogoffRequest final
    : public QelReportingRequest<QelLogoutCallback, &QelLogoutCallback::didLogoutFail,
                                 QelIsAwaited::no> {
 public:
  QelLogoffRequest(int64_t seqNo, QelContext* context);

  bool outlivesLogin() const override { return hasOwnTicket(); }

 protected:
  void buildBusiData() override;
  void onReceiveData(Response* response, const QelDataPtr& data) override;
  void tellSuccess(QelLogoutCallback& receiver) override { receiver.didLogoutSuccess(); }

 private:
  const std::string suid_;
};

/// Has pushes for an account sent to this installation.
class QelBindRequest final
    : public QelReportingRequest<QelBindCallback, &QelBindCallback::didBindFail, QelIsAwaited::no> {
 public:
  QelBindRequest(int64_t seqNo, QelContext* context, const std::string& account);

 protected:
  void tellSuccess(QelBindCallback& receiver) override { receiver.didBindSuccess(); }
};

class QelUnbindRequest final
    : public QelReportingRequest<QelUnbindCallback, &QelUnbindCallback::didUnbindFail,
                                 QelIsAwaited::no> {
 public:
  QelUnbindRequest(int64_t seqNo, QelContext* context, const std::string& account);

 protected:
  void tellSuccess(QelUnbindCallback& receiver) override { receiver.didUnbindSuccess(); }
};
