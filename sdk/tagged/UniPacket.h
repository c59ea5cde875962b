#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/FieldList.h"
#include "sdk/tagged/DromFields.h"
#include "sdk/tagged/UniAttribute.h"

namespace qelgask {

/// A call of one function of one service.
struct RequestPacket {
  int16_t iVersion = 2;
  int8_t cPacketType = 0;
  int32_t iMessageType = 0;
  int32_t iRequestId = 0;
  std::string sServantName;
  std::string sFuncName;
  qelkel::Bytes sBuffer;
  int32_t iTimeout = 0;
  std::map<std::string, std::string> context;
  std::map<std::string, std::string> status;

  static constexpr auto fields() {
    using qelkel::required;
    return base::fieldList(
        required(1, &RequestPacket::iVersion), required(2, &RequestPacket::cPacketType),
        required(3, &RequestPacket::iMessageType), required(4, &RequestPacket::iRequestId),
        required(5, &RequestPacket::sServantName), required(6, &RequestPacket::sFuncName),
        required(7, &RequestPacket::sBuffer), required(8, &RequestPacket::iTimeout),
        required(9, &RequestPacket::context), required(10, &RequestPacket::status));
  }
};

/// A call with its named arguments, or the answer with its named results, behind its own length.
class UniPacket {
 public:
  RequestPacket head;
  UniAttribute attributes;

  std::string encode() const;
  /// Throws std::runtime_error when the length is not that of the bytes, and what the codec throws.
  void decode(std::string_view bytes);
};

}  // namespace qelgask
