#pragma once

#include "platform/net/HttpClient.h"
#include "platform/ui/Object.h"
#include "sdk/openplatform/http/APIResponse.h"

class MWAPIRequest;

class MWAPIRequestDelegate {
 public:
  virtual ~MWAPIRequestDelegate() = default;
  /// At most once for a request, and never after its cancel().
  virtual void didResponse(MWAPIRequest& request, const APIResponse& response) = 0;
  /// Before each exchange with a storage server. False ends the request.
  virtual bool shouldBeginStorageRequest(MWAPIRequest&, const platform::HttpRequest&) {
    return true;
  }
};

/// One call of the graph API as an object, to be sent once by OpenApiCalls::sendAPIRequest().
/// Main thread. The app does not use it yet.
class MWAPIRequest : public ui::Object {
 public:
  enum class State { idle, loading, cancelled, done };

  MWAPIRequest(QString url, QByteArray method)
      : apiURL(std::move(url)), method(std::move(method)) {}

  const QString apiURL;
  const QByteArray method;
  /// As those of MarvaneRequest. The value under "userData" comes back with the response.
  QVariantMap params;

  State state() const { return state_; }
  /// A later answer holds the JSON of the one before it under "jsonResponse".
  const std::optional<APIResponse>& response() const { return response_; }
  void cancel();

 protected:
  virtual void takeGraphAnswer(const APIResponse& response) { complete(response); }
  void responseProcess(APIResponse response);
  void complete(const APIResponse& response);
  /// Goes on with an exchange with a storage server; false when the delegate refuses it. A failed
  /// exchange completes the request.
  bool transfer(platform::HttpRequest request, std::function<void(const QByteArray&)> replied);

 private:
  friend class OpenApiCalls;

  State state_ = State::idle;
  std::optional<APIResponse> response_;
  ui::Weak<MWAPIRequestDelegate> callback_;
  /// Ends the exchange that is running.
  std::function<void()> abandon_;
};
