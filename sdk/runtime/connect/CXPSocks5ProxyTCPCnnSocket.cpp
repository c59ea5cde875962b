#include "sdk/runtime/connect/CXPSocks5ProxyTCPCnnSocket.h"

#include "base/Bytes.h"

namespace {

constexpr char kVersion = 5;
constexpr char kPlain = 0;
constexpr char kWithPassword = 2;
constexpr char kConnect = 1;
constexpr char kIPv4 = 1;
constexpr char kName = 3;
constexpr size_t kLongestText = 255;  // each text has one byte for its length

}  // namespace

void CXPSocks5ProxyTCPCnnSocket::Connected() {
  const char method = proxy_.user.empty() ? kPlain : kWithPassword;
  Expect(State::method, 2);
  Ask(std::string{kVersion, 1, method});
}

void CXPSocks5ProxyTCPCnnSocket::Expect(State state, size_t size) {
  state_ = state;
  expected_ = size;
  response_.clear();
}

void CXPSocks5ProxyTCPCnnSocket::Received() {
  char buffer[16];
  response_.append(buffer, xpsocket_recv(Descriptor(), buffer, expected_ - response_.size()).bytes);
  if (response_.size() < expected_) return AwaitResponse();

  const char method = proxy_.user.empty() ? kPlain : kWithPassword;
  switch (state_) {
    case State::method:
      if (response_ != std::string{kVersion, method}) return Report(false);
      return method == kPlain ? SendRequest() : SendPassword();
    case State::password:
      return response_[1] == 0 ? SendRequest() : Report(false);
    case State::reply:
      return Report(response_.starts_with(std::string{kVersion, 0, 0, kIPv4}));
  }
}

void CXPSocks5ProxyTCPCnnSocket::SendPassword() {
  if (proxy_.user.size() > kLongestText || proxy_.password.size() > kLongestText)
    return Report(false);
  base::ByteWriter message;
  message.write<uint8_t>(1);
  message.writeCounted<uint8_t>(proxy_.user).writeCounted<uint8_t>(proxy_.password);
  Expect(State::password, 2);
  Ask(message.bytes());
}

void CXPSocks5ProxyTCPCnnSocket::SendRequest() {
  const std::string& host = TargetHost().host;
  base::ByteWriter message;
  message.write(std::string{kVersion, kConnect, 0});
  if (const uint32_t ip = xpnet_strtoip(host); ip != UINT32_MAX) {
    message.write<uint8_t>(kIPv4).write<uint32_t>(xpnet_ntoh32(ip));
  } else {
    if (host.size() > kLongestText) return Report(false);
    message.write<uint8_t>(kName).writeCounted<uint8_t>(host);
  }
  message.write<uint16_t>(TargetHost().port);
  Expect(State::reply, 10);
  Ask(message.bytes());
}
