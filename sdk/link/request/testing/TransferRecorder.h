#pragma once

#include <string>

#include "sdk/link/request/QelTransferRequest.h"

/// Notes how one business request ended.
class TransferRecorder final : public QelTransferCallback {
 public:
  void didReceviedData(const QelDataPtr& data, const QelErrorInfos&) override {
    received += data->data;
    if (!data->isTlvMode || data->isFinish) ++successes;
  }
  void didSendDataFail(int64_t, const QelErrorInfos& info) override {
    ++failures;
    error = info;
  }

  std::string received;
  int successes = 0;
  int failures = 0;
  QelErrorInfos error;
};
