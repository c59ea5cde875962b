#include "sdk/runtime/CXPCombineTCPSocket.h"

#include <algorithm>
#include <utility>

#include "sdk/runtime/XpLog.h"

CXPCombineTCPSocket::CXPCombineTCPSocket() : socket_(this) {}
CXPCombineTCPSocket::~CXPCombineTCPSocket() = default;

bool CXPCombineTCPSocket::SetCombineInfo(uint32_t headLength, PacketLength packetLength,
                                         uint32_t bufferSize) {
  if (!packetLength || headLength == 0 || headLength > bufferSize) return false;
  headLength_ = headLength;
  packetLength_ = std::move(packetLength);
  bufferSize_ = bufferSize;
  return true;
}

bool CXPCombineTCPSocket::Attach(int64_t descriptor) {
  if (!socket_.Attach(descriptor)) return false;
  const int wanted = static_cast<int>(bufferSize_);
  if (xpsocket_getsendbufsize(descriptor) < wanted) xpsocket_setsendbufsize(descriptor, wanted);
  if (xpsocket_getrecvbufsize(descriptor) < wanted) xpsocket_setrecvbufsize(descriptor, wanted);
  return true;
}

int CXPCombineTCPSocket::LastError() const {
  return transferError_ != 0 ? transferError_ : socket_.LastError();
}

size_t CXPCombineTCPSocket::Send(std::string_view packet) {
  SendRest();
  if (!unsent_.empty() || transferError_ != 0) return 0;
  if (packet.size() >= kMaxPacket) {
    xpsyslog(XPLogLevel::error, "CombineTCP", __LINE__, "Send ulen[%zu] > MAX_PACKET_LEN[%u]",
             packet.size(), kMaxPacket);
    return 0;
  }
  const size_t sent = Keep(socket_.Send(packet));
  if (transferError_ != 0) {
    xpsyslog(XPLogLevel::error, "CombineTCP", __LINE__, "Send ulen[%zu] error. errno:%d",
             packet.size(), transferError_);
    return 0;
  }
  unsent_ = packet.substr(sent);
  sent_ = 0;
  return packet.size();
}

/// Notes why the connection broke, for OnClose. Gives the number of bytes.
size_t CXPCombineTCPSocket::Keep(const XPTransfer& transfer) {
  if (transferError_ == 0 && !transfer.wouldBlock()) transferError_ = transfer.error;
  return transfer.bytes;
}

/// Sends as much as possible of the packet that did not go out whole.
void CXPCombineTCPSocket::SendRest() {
  if (unsent_.empty()) return;
  sent_ += Keep(socket_.Send(std::string_view(unsent_).substr(sent_)));
  if (sent_ == unsent_.size()) unsent_.clear();
}

void CXPCombineTCPSocket::OnSend(CXPTCPSocket&) {
  if (!unsent_.empty()) {
    SendRest();
    // Even when all has gone now: the sink hears of it with the next event.
    socket_.SelectEvent(XPEvent::kRead | XPEvent::kWrite, false);
    return;
  }
  if (const auto sink = sink_.lock()) sink->OnSend(*this);
}

void CXPCombineTCPSocket::OnClose(CXPTCPSocket&) {
  if (const auto sink = sink_.lock()) sink->OnClose(*this);
}

/// One read for each event: it takes all packets that have come by now, and the others on the task
/// get their turn, too.
void CXPCombineTCPSocket::OnRecv(CXPTCPSocket&) {
  if (!packetLength_) return;
  const CScopeHolder self = scope_.Holder();
  Receive();
  while (HasPacket()) {
    Deliver();
    if (self.expired() || !xpsocket_isvalid(NativeSocket())) return;
  }
}

void CXPCombineTCPSocket::Receive() {
  const size_t room = std::max({total_, headLength_, bufferSize_});
  if (received_.size() < room) received_.resize(room);
  // The end or a failure shows as an event of its own.
  filled_ += static_cast<uint32_t>(Keep(socket_.Recv(received_.data() + filled_, room - filled_)));
}

bool CXPCombineTCPSocket::HasPacket() {
  if (total_ == 0 && (filled_ < headLength_ || !ReadHead())) return false;
  return filled_ >= total_;
}

bool CXPCombineTCPSocket::ReadHead() {
  const auto total = packetLength_(std::string_view(received_).substr(0, headLength_));
  if (!total || *total < headLength_) {
    xpsyslog(XPLogLevel::error, "CombineTCP", __LINE__,
             "m_pgetpklenfun fail or m_uRecvPacketTotalLen[%u] < m_uPacketHeadLen[%u]",
             total.value_or(0), headLength_);
    Reject();
    return false;
  }
  if (*total >= kMaxPacket) {
    xpsyslog(XPLogLevel::error, "CombineTCP", __LINE__,
             "m_pgetpklenfun m_uRecvPacketTotalLen[%u] > MAX_PACKET_LEN[%u]", *total, kMaxPacket);
    Reject();
    return false;
  }
  total_ = *total;
  return true;
}

void CXPCombineTCPSocket::Reject() {
  Close();
  OnClose(socket_);
}

void CXPCombineTCPSocket::Deliver() {
  // The sink may destroy the socket.
  std::string packet = std::exchange(received_, received_.substr(total_, filled_ - total_));
  packet.resize(total_);
  filled_ -= std::exchange(total_, 0);
  if (const auto sink = sink_.lock()) sink->OnRecv(packet, *this);
}
