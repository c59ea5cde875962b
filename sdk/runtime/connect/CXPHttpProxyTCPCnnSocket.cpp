#include "sdk/runtime/connect/CXPHttpProxyTCPCnnSocket.h"

#include "base/Text.h"
#include "sdk/runtime/XpSystem.h"
#include "sdk/runtime/http/HttpUrl.h"

namespace {

constexpr std::string_view kEnd = "\r\n\r\n";
constexpr size_t kLongestReply = 65'536;

/// The number behind the first blank; 0 when there is none.
int statusOf(std::string_view reply) {
  const size_t blank = reply.find(' ');
  if (blank == std::string_view::npos) return 0;
  return static_cast<int>(xp_strtoll(std::string(reply.substr(blank + 1))));
}

}  // namespace

void CXPHttpProxyTCPCnnSocket::Connected() {
  const std::string target =
      runtime::hostInUrl(TargetHost().host) + ":" + std::to_string(TargetHost().port);
  std::string request = "CONNECT " + target + " HTTP/1.1\r\nHost: " + target + "\r\n";
  if (state_ == State::asked) {
    request += "Proxy-Authorization: Basic " + base::toBase64(proxy_.user + ":" + proxy_.password) +
               "\r\n";
    state_ = State::askedWithPassword;
  } else {
    state_ = State::asked;
  }
  request +=
      "Accept: */*\r\nContent-Type: text/html\r\nProxy-Connection: Keep-Alive\r\n"
      "Content-length: 0\r\n\r\n";
  reply_.clear();
  Ask(request);
}

void CXPHttpProxyTCPCnnSocket::Received() {
  if (!ReadReply()) return reply_.size() > kLongestReply ? Report(false) : AwaitResponse();
  const int status = statusOf(reply_);
  if (status == 200) return Report(true);
  const bool wantsPassword = status == 401 || status == 407;
  if (wantsPassword && state_ == State::asked && !proxy_.user.empty() && Open()) return;
  Report(false);
}

/// Takes the reply's head from the connection and not one byte more: what follows is the server's.
bool CXPHttpProxyTCPCnnSocket::ReadReply() {
  char buffer[4096];
  const size_t waiting = xpsocket_peek(Descriptor(), buffer, sizeof buffer).bytes;
  const size_t before = reply_.size();
  reply_.append(buffer, waiting);
  const size_t end = reply_.find(kEnd, before < kEnd.size() ? 0 : before - kEnd.size() + 1);
  if (end != std::string::npos) reply_.resize(end + kEnd.size());
  xpsocket_recv(Descriptor(), buffer, reply_.size() - before);
  return end != std::string::npos;
}
