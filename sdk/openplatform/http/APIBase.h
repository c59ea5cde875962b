#pragma once

#include "sdk/openplatform/http/APIResponse.h"
#include "sdk/openplatform/http/MarvaneRequest.h"

/// One call of the open platform's API: adds who asks, repeats a failed exchange, and ends in one
/// APIResponse. Ends without an answer when its owner drops it. Main thread.
class APIBase : public std::enable_shared_from_this<APIBase> {
 public:
  static constexpr int kMostAttempts = 3;

  /// What is null is not sent.
  struct Credentials {
    QString appId;
    QString accessToken;
    QString openId;
    QString uin;
    QString skey;
  };
  struct Call {
    QString url;
    QByteArray method = "GET";
    /// A value under "userData" is not sent, but comes back with the response.
    QVariantMap params;
    Credentials credentials;
    int needTriedCounts = 1;
    MarvaneRequest::Progress progress;
  };
  using Completion = std::function<void(const APIResponse&)>;

  /// Counts from 1.
  static int getApiBaseSeq();
  [[nodiscard]] static std::shared_ptr<APIBase> start(Call call, Completion completion);

  APIBase(Call call, Completion completion);
  ~APIBase() { MarvaneRequest::cancel(connection_); }
  int seq() const { return seq_; }
  const QVariant& userData() const { return userData_; }

 private:
  void attempt();
  void loaded(const QByteArray& body, const platform::Error& failure);

  const int seq_ = getApiBaseSeq();
  const QVariant userData_;
  MarvaneRequest request_;
  MarvaneRequest::Progress progress_;
  Completion completion_;
  int attemptsLeft_;
  MarvaneRequest::Connection connection_;
};
