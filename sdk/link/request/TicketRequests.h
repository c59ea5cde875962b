#pragma once

#include <string>

#include "sdk/link/request/QelKeyAgreement.h"
#include "sdk/link/request/QelReportingRequest.h"

/// The commands that obtain the link's own ticket, the B2, and the 16-byte key that belongs to it.

class QelGetB2Callback : public QelRequestCallback {
 public:
  void didRequestTimeout() override;
  virtual void didB2LoginSuccess(const std::string& suid, const std::string& b2,
                                 const std::string& b2Key) = 0;
  virtual void didB2LoginFail(const QelErrorInfos& info) = 0;
};

/// What both commands do alike: how they end.
class QelTicketRequest
    : public QelReportingRequest<QelGetB2Callback, &QelGetB2Callback::didB2LoginFail> {
 protected:
  QelTicketRequest(int64_t seqNo, QelContext* context);

  /// Reads the ticket and ends the request.
  void finishWithTicket(std::string_view loginAnswer);
  const std::string& suid() const { return suid_; }

  void tellSuccess(QelGetB2Callback& receiver) override;
  /// The ticket is there; the callback has not been called yet.
  virtual void didGetTicket() {}

 private:
  std::string suid_;
  std::string b2_;
  std::string b2Key_;
};

/// Exchanges the session ticket of an account for a B2.
class QelB2Request final : public QelTicketRequest {
 public:
  QelB2Request(int64_t seqNo, QelContext* context);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  void didGetTicket() override;
  std::string reportName() const override;
};

/// Obtains a B2 without an account.
class QelB2NoUinRequest final : public QelTicketRequest {
 public:
  QelB2NoUinRequest(int64_t seqNo, QelContext* context);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  std::string reportName() const override;

 private:
  QelKeyAgreement agreement_;
};
