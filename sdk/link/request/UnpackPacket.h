#pragma once

#include <memory>

#include "sdk/link/wire/QelData.h"
#include "sdk/link/wire/QelPacketUtil.h"

class QelContext;

/// Decodes a received packet with the keys of the current login, and tells the sessions whether the
/// server is overloaded. Null for a ping, and when it does not decode. On the SDK task.
std::unique_ptr<NEWZMF_PROTOCAL::ZmfDownstream> unpackPacket(const QelData& data,
                                                             QelContext* context,
                                                             QelPacketWrapper& wrapper);

/// One piece of a response; empty when it does not decode.
std::string unpackTlv(const QelData& data, QelContext* context, const QelPacketWrapper& wrapper);
