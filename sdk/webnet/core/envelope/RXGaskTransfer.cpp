#include "sdk/webnet/core/envelope/RXGaskTransfer.h"

#include "base/Inflate.h"
#include "base/Process.h"
#include "platform/net/UrlProtocol.h"
#include "sdk/webnet/core/device/GaskBrowserInfo.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

using platform::headerValue;
using platform::HttpResponse;

constexpr int kRepeats = 2;
constexpr base::Millis kTransferTimeout{10'000};
constexpr int kFirstRejection = 700;
/// The last rejection, which asks for a request without encryption.
constexpr int kEncryptionRefused = 702;

QString serverUrl() {
  QString server = base::shared<NRVIpListManager>()->getCurrentIpOfType(envelopeServerIps);
  if (server.isEmpty()) server = setting("envelope.server");
  return server.startsWith("http://") ? server : "http://" + server;
}

}  // namespace

void RXGaskTransfer::sendUniPackets(std::vector<UniPacket> packets, Completion completion) {
  const auto transfer = std::make_shared<RXGaskTransfer>(std::move(packets), std::move(completion));
  base::postToMain([transfer] { transfer->send(true); });
}

void RXGaskTransfer::send(bool encrypts) {
  key_ = encrypts ? RXGaskEncrypt::generateEncryptKey() : std::nullopt;
  // The envelopes carry device identifiers.
  if (encrypts && !key_) return complete({});
  post(kRepeats);
}

void RXGaskTransfer::post(int repeatsLeft) {
  const auto ended = [self = shared_from_this(), repeatsLeft](const HttpResponse& response,
                                                              const platform::Error& error) {
    if (!error) return self->didReceive(response);
    base::shared<NRVIpListManager>()->failCurrentIpOfType(envelopeServerIps);
    repeatsLeft > 0 ? self->post(repeatsLeft - 1) : self->complete({});
  };
  platform::HttpClient().fetch(encodeRequestData(), ended, platform::Queue::main(),
                               RXUtils::kMostInflatedBytes);
}

platform::HttpRequest RXGaskTransfer::encodeRequestData() const {
  const auto sealed = [&](const std::string& plain) {
    return QByteArray::fromStdString(key_ ? RXUtils::AES128Encrypt(plain, key_->aesKey).value_or("")
                                          : plain);
  };
  std::string body;
  for (const UniPacket& packet : packets_) body += packet.toData();
  const QByteArray guid = QByteArray::fromHex(base::shared<GaskBrowserInfo>()->getQGuid());
  return {.method = "POST",
          .url = serverUrl() + QString::fromStdString(key_ ? key_->query : ""),
          .headers = {{"User-Agent", ""},
                      {"Content-Type", "application/multipart-formdata"},
                      {"Accept", "*/*"},
                      {"Accept-Encoding", "gzip,deflate"},
                      {"Q-Auth", ""},
                      {"P-UV", ""},
                      {"P-UV2", RXInfo::PUVForV23().toUtf8()},
                      {"Q-Guid", sealed(guid.toStdString()).toHex()},
                      // The body is a zlib stream all the same.
                      {"KX-S-ZIP", "gzip"}},
          .body = sealed(base::deflate(body)),
          .silence = kTransferTimeout,
          .inflate = true,
          .properties = {{platform::kManagesCookies, true}}};
}

void RXGaskTransfer::didReceive(const HttpResponse& response) {
  const bool isRejected =
      response.status >= kFirstRejection && response.status <= kEncryptionRefused;
  if (!isRejected || std::exchange(haveRetryRequest_, true)) {
    return complete(UniPacket::split(plainBody(response)));
  }
  RXGaskEncrypt::removeGaskTokenInfo();
  send(response.status != kEncryptionRefused);
}

std::string RXGaskTransfer::plainBody(const HttpResponse& response) const {
  std::string body = response.body.toStdString();
  if (key_) {
    body = RXUtils::AES128Decrypt(body, key_->aesKey).value_or("");
    const QByteArray token = headerValue(response.headers, "tk");
    const int64_t maxAgeMs = headerValue(response.headers, "maxage").toLongLong();
    if (!body.empty() && !token.isEmpty() && maxAgeMs > 0) {
      RXGaskEncrypt::saveGaskToken(token.toStdString(), key_->aesKey, maxAgeMs / 1000);
    }
  }
  if (headerValue(response.headers, "kx-s-zip") != "gzip") return body;
  return base::inflate(body, RXUtils::kMostInflatedBytes).value_or("");
}

void RXGaskTransfer::complete(const std::vector<UniPacket>& responses) const {
  std::vector<int32_t> unanswered;
  for (const UniPacket& packet : packets_) unanswered.push_back(packet.head.iRequestId);
  for (const UniPacket& packet : responses) std::erase(unanswered, packet.head.iRequestId);
  completion_(responses, unanswered);
}

}  // namespace webnet
