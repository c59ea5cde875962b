#include "sdk/link/session/TlvHelper.h"

#include "base/Bytes.h"
#include "sdk/link/wire/QelPacketUtil.h"

std::optional<uint32_t> TlvHelper::frameLength(std::string_view head) const {
  base::ByteReader reader(head);
  if (!inPieces_ && reader.take(4) != std::string_view("qel\0", 4)) return std::nullopt;
  const auto length = reader.read<uint32_t>();
  return reader.ok() ? std::optional(length) : std::nullopt;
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
  } else {
    seqNo_ = QelPacketUtil::getSeqNo(frame);
    count_ = 0;
    inPieces_ = QelPacketUtil::isTlvMode(frame);
    data->isTlvMode = inPieces_;
  }
  data->seqNo = seqNo_;
  return data;
}
