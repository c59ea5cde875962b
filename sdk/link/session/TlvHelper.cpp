#include "sdk/link/session/TlvHelper.h"

#include "base/Bytes.h"
#include "base/Text.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/QelPacketUtil.h"

std::optional<uint32_t> TlvHelper::frameLength(std::string_view head) const {
  base::ByteReader reader(head);
  if (!inPieces_ && reader.take(4) != std::string_view("qel\0", 4)) {
    qelError()("recv invalid qel head %s", base::toHex(head.substr(0, 4)).c_str());
    return std::nullopt;
  }
  const auto length = reader.read<uint32_t>();
  if (!reader.ok()) return std::nullopt;
  qelInfo()("recv qel %shead, uPacketTotalLen:%u.", inPieces_ ? "tlv " : "", length);
  return length;
}

QelDataPtr TlvHelper::take(std::string_view frame) {
  auto data = std::make_shared<QelData>();
  data->data = frame;
  data->dataLen = static_cast<uint32_t>(frame.size());
  data->isTlvBody = inPieces_;
  if (inPieces_) {
    data->isTlvMode = true;
    data->tlvIndex = ++count_;
    data->isFinish = (frame[4] & 1) != 0;
    inPieces_ = !data->isFinish;
    qelDebug()("Read packet next TLV(No.%d) will begin, seqno = %ld", count_, seqNo_);
    if (data->isFinish)
      qelDebug()("Read all tlv packet completed: tlv num = %d, seqno = %ld", count_, seqNo_);
  } else {
    seqNo_ = QelPacketUtil::getSeqNo(frame);
    count_ = 0;
    inPieces_ = QelPacketUtil::isTlvMode(frame);
    data->isTlvMode = inPieces_;
    if (inPieces_) qelDebug()("begin Recv Tlv");
  }
  data->seqNo = seqNo_;
  return data;
}
