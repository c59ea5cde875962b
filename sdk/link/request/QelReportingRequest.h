#pragma once

#include "sdk/link/request/QelRequest.h"

/// Somebody keeps waiting until the request's end is told, however it comes: time-outs go
/// to didRequestTimeout() and a cancel counts as a failure. Else a time-out counts as a failure and
/// a cancel is not told.
enum class QelIsAwaited { no, yes };

/// A request that tells a callback of one kind how it ended, once.
template <class Callback, void (Callback::*didFail)(const QelErrorInfos&),
          QelIsAwaited isAwaited = QelIsAwaited::yes>
class QelReportingRequest : public QelRequest {
 protected:
  using QelRequest::QelRequest;

  virtual void tellSuccess(Callback& receiver) = 0;

 private:
  void dispatchSuccess() final {
    if (const auto receiver = takeCallbackAs<Callback>()) tellSuccess(*receiver);
  }
  void dispatchError() final {
    if (const auto receiver = takeCallbackAs<Callback>()) (*receiver.*didFail)(errorInfo);
  }
  void dispatchTimeout() final {
    if (isAwaited == QelIsAwaited::no) return dispatchError();
    if (const auto receiver = takeCallbackAs<Callback>()) receiver->didRequestTimeout();
  }
  void dispatchCancel() final {
    if (isAwaited == QelIsAwaited::yes) dispatchError();
  }
};
