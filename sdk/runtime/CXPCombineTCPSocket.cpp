#include "sdk/runtime/CXPCombineTCPSocket.h"

#include <algorithm>

#include "sdk/runtime/XpLog.h"

namespace {

/// What a buffer gets beyond the packet that made it grow.
constexpr uint32_t kSpare = 128;

}  // namespace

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

void CXPCombineTCPSocket::OnRecv(CXPTCPSocket&) {
  if (!packetLength_) return;
  const CScopeHolder self = scope_.Holder();
  // A few packets at once save rounds of the pump; the others on the task get their turn too.
  constexpr int kMostAtOnce = 16;
  for (int packets = 0; packets < kMostAtOnce; ++packets) {
    if (!ReadPacket()) return;
    Deliver();
    if (self.expired() || !xpsocket_isvalid(NativeSocket())) return;
  }
}

/// True when a whole packet has arrived.
bool CXPCombineTCPSocket::ReadPacket() {
  if (total_ == 0 && (!ReadUpTo(headLength_) || !ReadHead())) return false;
  return ReadUpTo(total_);
}

bool CXPCombineTCPSocket::ReadUpTo(uint32_t size) {
  if (received_.size() < std::max(size, bufferSize_)) received_.resize(std::max(size, bufferSize_));
  while (filled_ < size) {
    const size_t got = Keep(socket_.Recv(received_.data() + filled_, size - filled_));
    // The end or a failure shows as an event of its own.
    if (got == 0) return false;
    filled_ += static_cast<uint32_t>(got);
  }
  return true;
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
  if (total_ > received_.size()) received_.resize(total_ + kSpare);
  return true;
}

void CXPCombineTCPSocket::Reject() {
  Close();
  OnClose(socket_);
}

void CXPCombineTCPSocket::Deliver() {
  const auto sink = sink_.lock();
  // The sink may destroy the socket, and must be able to read on after that.
  std::string buffer = std::move(received_);
  const std::string_view packet = std::string_view(buffer).substr(0, total_);
  filled_ = 0;
  total_ = 0;
  received_.clear();
  const CScopeHolder self = scope_.Holder();
  if (sink) sink->OnRecv(packet, *this);
  if (!self.expired()) received_ = std::move(buffer);
}
