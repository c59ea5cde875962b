#pragma once

#include <google/protobuf/message_lite.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "sdk/cloud/protocol/head.pb.h"

namespace zelvar {

/// The envelope in which a command's request and response travel: the body of command N lies in the
/// field numbered N. Written by hand so that nobody compiles a hundred messages to send one.
/// Any thread.

/// Without a head when there is none to send. nullopt when the request is too large to be sent.
std::optional<std::string> packRequest(const ExtReqHead* head, uint32_t command,
                                       const google::protobuf::MessageLite& request);
/// False when the bytes are no envelope. A response that it does not hold stays empty.
bool unpackResponse(std::string_view bytes, uint32_t command,
                    google::protobuf::MessageLite& response);

/// The service's end of the same. The head may be null.
bool unpackRequest(std::string_view bytes, uint32_t command, ExtReqHead* head,
                   google::protobuf::MessageLite& request);
/// Its parts, where the request itself is of no interest; empty when the bytes are no envelope.
ExtReqHead headOfRequest(std::string_view bytes);
std::string bodyOfRequest(std::string_view bytes, uint32_t command);
std::string packResponse(uint32_t command, const google::protobuf::MessageLite& response);

/// The head of a response stands behind its body, or alone with a refusal.
std::string packHead(const RspHead& head);
/// Empty when the response has none, or is damaged.
RspHead headOf(std::string_view response);

}  // namespace zelvar
