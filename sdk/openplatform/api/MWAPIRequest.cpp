#include "sdk/openplatform/api/MWAPIRequest.h"

#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"
#include "sdk/openplatform/http/MarvaneRequest.h"

void MWAPIRequest::cancel() {
  if (state_ == State::done) return;
  const auto self = ui::strong(this);
  state_ = State::cancelled;
  if (const auto abandon = std::exchange(abandon_, {})) abandon();
}

void MWAPIRequest::responseProcess(APIResponse response) {
  if (response_) response.jsonResponse["jsonResponse"] = response_->jsonResponse;
  response.userData = params.value("userData");
  response_ = std::move(response);
}

void MWAPIRequest::complete(const APIResponse& response) {
  if (state_ != State::loading) return;
  responseProcess(response);
  state_ = State::done;
  abandon_ = {};
  if (const auto callback = callback_.lock()) callback->didResponse(*this, *response_);
}

bool MWAPIRequest::transfer(platform::HttpRequest request,
                            std::function<void(const QByteArray&)> replied) {
  request.method = "POST";
  request.headers.append(
      {{"User-Agent", "HX_KXF_IOS"}, {"Connection", "Keep-Alive"}, {"Pragma", "no-cache"}});
  const auto callback = callback_.lock();
  if (callback && !callback->shouldBeginStorageRequest(*this, request)) return false;
  if (state_ != State::loading) return false;

  const auto loaded = [self = ui::strong(this), replied](const auto& response, const auto& error) {
    if (error) return self->complete(MWOpenSDKErrorUtil::apiResponse(error));
    if (response.status == 200) return replied(response.body);
    self->complete(MWOpenSDKErrorUtil::apiResponseFromErrorCode(MWOpenSDKError::server, 1));
  };
  abandon_ = [running = MarvaneRequest::connectWithRequest(request, loaded)] {
    running->abandon();
  };
  return true;
}
