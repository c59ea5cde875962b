#pragma once

#include "sdk/link/request/QelRequest.h"

/// Receives what becomes of a business request: its response, whole or in pieces, or why there is
/// none. On the SDK task.
class QelTransferCallback : public QelRequestCallback {
 public:
  /// `data->data` are the business bytes, free to be taken. In a response by pieces once for each,
  /// the last with `isFinish`.
  virtual void didReceviedData(const QelDataPtr& data, const QelErrorInfos& info) = 0;
  /// Nothing more comes; what came of a response in pieces is void.
  virtual void didSendDataFail(int64_t seqNo, const QelErrorInfos& info) = 0;
};

/// Carries a command of the application.
class QelTransferRequest final : public QelRequest {
 public:
  QelTransferRequest(int64_t seqNo, QelContext* context);

  void onReceiveTLVData(const QelDataPtr& piece) override;
  void onTimeout() override;

 protected:
  void onReceiveData(Response* response, const QelDataPtr& data) override;
  void handleResponse(Response& response) override;
  void dispatchSuccess() override;
  void dispatchError() override;

 private:
  void deliver(const QelDataPtr& data);

  QelDataPtr received_;
};
