#pragma once

#include "platform/net/HttpClient.h"
#include "sdk/webnet/core/envelope/RXGaskEncrypt.h"
#include "sdk/webnet/wire/UniPacket.h"

namespace webnet {

/// One exchange with the envelope server: compressed, then encrypted. A failed request is repeated
/// twice, each time at the endpoint that is current then; a rejected key or token is replaced once.
/// Lives on the main thread, and keeps itself alive until it has answered.
class RXGaskTransfer : public std::enable_shared_from_this<RXGaskTransfer> {
 public:
  /// The envelopes of the response, none after a failure, and the request ids that they lack.
  using Completion = std::function<void(const std::vector<UniPacket>& responses,
                                        const std::vector<int32_t>& unanswered)>;

  static void sendUniPackets(std::vector<UniPacket> packets, Completion completion);

  RXGaskTransfer(std::vector<UniPacket> packets, Completion completion)
      : packets_(std::move(packets)), completion_(std::move(completion)) {}

 private:
  void send(bool encrypts);
  void post(int repeatsLeft);
  platform::HttpRequest encodeRequestData() const;
  void didReceive(const platform::HttpResponse& response);
  std::string plainBody(const platform::HttpResponse& response) const;
  void complete(const std::vector<UniPacket>& responses) const;

  const std::vector<UniPacket> packets_;
  const Completion completion_;
  std::optional<RXGaskEncryptKey> key_;
  bool haveRetryRequest_ = false;
};

}  // namespace webnet
