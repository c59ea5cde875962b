#include "sdk/runtime/http/CHttpTCPConnector.h"

#include <algorithm>

#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/XpNetHelp.h"

namespace {

constexpr base::Millis kDefaultTimeout{5000};

unsigned long long printed(uint64_t id) {
  return id;
}

}  // namespace

void CHttpTCPConnector::SetIpAndPort2Bind(const std::string& address, uint16_t port) {
  bindAddress_ = address;
  bindPort_ = port;
}

bool CHttpTCPConnector::Connect(const std::vector<std::string>& hosts, uint16_t port,
                                base::Millis timeout) {
  if (hosts.empty() || port == 0) {
    xpsyslog(XPLogLevel::warning, "Http", __LINE__,
             "Id[%llu] Connect:strIPs is empty or wPort[%u] is 0", printed(logId_), port);
    return false;
  }
  port_ = port;
  timeout_ = timeout > base::Millis(0) ? timeout : kDefaultTimeout;
  CollectAddresses(hosts);
  return ConnectNext();
}

void CHttpTCPConnector::CollectAddresses(const std::vector<std::string>& hosts) {
  addresses_.clear();
  for (const std::string& host : hosts) {
    xpsyslog(XPLogLevel::debug, "Http", __LINE__, "gethostbyname of ip %s", host.c_str());
    const XPHostAddresses found = xpnet_gethostbyname_ex(host);
    if (found.addresses.empty()) {
      xpsyslog(XPLogLevel::warning, "Http", __LINE__, "Id[%llu] gethostbyname fail for host [%s]",
               printed(logId_), host.c_str());
    }
    for (const std::string& address : found.addresses) {
      const bool known =
          std::find(addresses_.begin(), addresses_.end(), address) != addresses_.end();
      if (known) continue;
      xpsyslog(XPLogLevel::debug, "Http", __LINE__,
               "Id[%llu] gethostbyname for host [%s]->[%zu][%s]", printed(logId_), host.c_str(),
               addresses_.size(), address.c_str());
      addresses_.push_back(address);
    }
  }
}

bool CHttpTCPConnector::ConnectNext() {
  while (!addresses_.empty()) {
    const std::string address = std::move(addresses_.front());
    addresses_.pop_front();
    xpsyslog(XPLogLevel::notice, "Http", __LINE__, "Id[%llu] Start Connect To [%s:%u]",
             printed(logId_), address.c_str(), port_);
    socket_ = useProxy_ ? XPCreateCnnTCPSocket() : XPCreateNoneProxyCnnTCPSocket();
    if (!socket_) continue;
    socket_->SetSink(this);
    socket_->SetMaxSegment(maxSegment_);
    if (!bindAddress_.empty()) socket_->SetIpAndPort2Bind(bindAddress_, bindPort_);
    if (socket_->Connect(address, port_, timeout_)) return true;
    xpsyslog(XPLogLevel::warning, "Http", __LINE__, "Id[%llu] InternalConnect To [%s:%u] failed",
             printed(logId_), address.c_str(), port_);
  }
  return false;
}

void CHttpTCPConnector::OnConnected(bool ok, CXPITCPCnnSocket& socket, bool) {
  if (ok) return sink_->OnConnected(socket.Detach());
  if (!addresses_.empty())
    xpsyslog(XPLogLevel::notice, "Http", __LINE__, "Id[%llu] Connect To Next IP [%s:%u] ",
             printed(logId_), addresses_.front().c_str(), port_);
  if (!ConnectNext()) sink_->OnConnected(-1);
}
