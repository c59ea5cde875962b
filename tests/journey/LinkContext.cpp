#include "tests/journey/LinkContext.h"

#include <cstdlib>

namespace journey {
namespace {

constexpr base::Millis kTimeout{30'000};

/// Turns whatever becomes of one request into a single call of its completion.
class OneAnswer final : public QelTransferCallback {
 public:
  OneAnswer(xpZelvarSDKContext::Completion completion, base::ExecutorPtr queue)
      : completion_(std::move(completion)), queue_(std::move(queue)) {}

  void didReceviedData(const QelDataPtr& piece, const QelErrorInfos& info) override {
    data_ += piece->data;
    if (piece->isTlvMode && !piece->isFinish) return;
    tell(info.bizCode == 0 ? 0 : codeOf(info));
  }
  void didSendDataFail(int64_t, const QelErrorInfos& info) override { tell(codeOf(info)); }
  void didRequestTimeout() override { tell(QelErrorCode::RequestTimeout); }

 private:
  /// The service names its code at the start of its text, since some don't fit into the field.
  static int codeOf(const QelErrorInfos& info) {
    if (info.sdkCode != 0 && info.sdkCode != QelErrorCode::NoBusinessData) return info.sdkCode;
    if (info.bizCode == 0) return info.qelCode != 0 ? info.qelCode : -1;
    const int told = std::atoi(info.qelMsg.c_str());
    return told != 0 ? told : info.bizCode;
  }
  void tell(int code) {
    if (!completion_) return;
    queue_->post([completion = std::exchange(completion_, nullptr), code, data = data_] {
      completion(code, code == 0 ? data : std::string());
    });
  }

  xpZelvarSDKContext::Completion completion_;
  const base::ExecutorPtr queue_;
  std::string data_;
};

}  // namespace

LinkContext::LinkContext(std::shared_ptr<QelUniversalSDK> link, std::string cacheFolder)
    : link_(std::move(link)), cacheFolder_(std::move(cacheFolder)) {}

void LinkContext::sendRequest(const std::string& command, std::string request,
                              Completion completion) {
  QelRequestData order;
  order.command = command;
  order.data = std::move(request);
  order.timeout = kTimeout;
  order.retryCnt = 1;
  order.busiBufUpFlag = true;
  order.busiBufDownFlag = true;
  order.callback = std::make_shared<OneAnswer>(std::move(completion), answers_);
  link_->sendRequest(std::move(order));
}

}  // namespace journey
