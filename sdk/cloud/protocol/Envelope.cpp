#include "sdk/cloud/protocol/Envelope.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/wire_format_lite.h>

#include <limits>

namespace zelvar {
namespace {

using google::protobuf::MessageLite;
using google::protobuf::internal::WireFormatLite;
using google::protobuf::io::CodedInputStream;
using google::protobuf::io::CodedOutputStream;

// Fields of the outermost message, and of the request or response in it.
constexpr int kRequestField = 1;
constexpr int kResponseField = 2;
constexpr int kHeadField = 1;

CodedInputStream streamOver(std::string_view bytes) {
  return CodedInputStream(reinterpret_cast<const uint8_t*>(bytes.data()),
                          static_cast<int>(bytes.size()));
}

/// Hands over each embedded message of the field. False for damaged bytes or when the use fails.
template <class Use>
bool eachMessage(std::string_view bytes, int field, Use use) {
  if (bytes.size() > std::numeric_limits<int>::max()) return false;
  CodedInputStream input = streamOver(bytes);
  const uint32_t wanted = WireFormatLite::MakeTag(field, WireFormatLite::WIRETYPE_LENGTH_DELIMITED);
  while (const uint32_t tag = input.ReadTag()) {
    if (tag != wanted) {
      if (!WireFormatLite::SkipField(&input, tag)) return false;
      continue;
    }
    uint32_t size = 0;
    if (!input.ReadVarint32(&size)) return false;
    const size_t start = static_cast<size_t>(input.CurrentPosition());
    if (size > bytes.size() - start || !use(bytes.substr(start, size))) return false;
    input.Skip(static_cast<int>(size));
  }
  return input.ConsumedEntireMessage();
}

bool merge(std::string_view bytes, MessageLite& into) {
  CodedInputStream input = streamOver(bytes);
  return into.MergeFromCodedStream(&input) && input.ConsumedEntireMessage();
}

bool unpack(std::string_view bytes, int outer, int inner, MessageLite& into) {
  return eachMessage(bytes, outer, [&](std::string_view body) {
    return eachMessage(body, inner, [&](std::string_view found) { return merge(found, into); });
  });
}

/// Two bytes are an element, which takes a hundred in memory and a look into the database. A phone
/// may name each photo that its user has, but no more than fit into a packet of 16 MB.
bool hasFewElements(std::string_view bytes, int command) {
  int left = 250'000;
  return eachMessage(bytes, kRequestField, [&](std::string_view body) {
    return eachMessage(body, command, [&](std::string_view request) {
      CodedInputStream input = streamOver(request);
      while (const uint32_t tag = input.ReadTag()) {
        if (--left < 0 || !WireFormatLite::SkipField(&input, tag)) return false;
      }
      return true;
    });
  });
}

/// What stands before an embedded message of this size.
std::string startOf(int field, size_t size) {
  std::string text;
  {
    google::protobuf::io::StringOutputStream target(&text);
    CodedOutputStream output(&target);
    output.WriteTag(WireFormatLite::MakeTag(field, WireFormatLite::WIRETYPE_LENGTH_DELIMITED));
    output.WriteVarint32(static_cast<uint32_t>(size));
  }
  return text;
}

/// The message in its envelope, behind what comes first there. Lists are long, so their bytes are
/// written once, where they stay.
std::string pack(int outer, const std::string& first, uint32_t command, const MessageLite& body) {
  const size_t size = body.ByteSizeLong();
  const std::string inner = first + startOf(static_cast<int>(command), size);
  std::string bytes = startOf(outer, inner.size() + size) + inner;
  bytes.reserve(bytes.size() + size);
  body.AppendToString(&bytes);
  return bytes;
}

}  // namespace

std::optional<std::string> packRequest(const ExtReqHead* head, uint32_t command,
                                       const MessageLite& request) {
  // What a phone sends is small; anything near this size is a fault of the caller.
  constexpr size_t kLargest = 64 << 20;
  if (request.ByteSizeLong() > kLargest) return std::nullopt;
  std::string start;
  if (head) start = startOf(kHeadField, head->ByteSizeLong()) + head->SerializeAsString();
  return pack(kRequestField, start, command, request);
}

bool unpackResponse(std::string_view bytes, uint32_t command, MessageLite& response) {
  return unpack(bytes, kResponseField, static_cast<int>(command), response);
}

bool unpackRequest(std::string_view bytes, uint32_t command, ExtReqHead* head,
                   MessageLite& request) {
  if (head && !unpack(bytes, kRequestField, kHeadField, *head)) return false;
  const int field = static_cast<int>(command);
  return hasFewElements(bytes, field) && unpack(bytes, kRequestField, field, request);
}

ExtReqHead headOfRequest(std::string_view bytes) {
  ExtReqHead head;
  return unpack(bytes, kRequestField, kHeadField, head) ? head : ExtReqHead();
}

std::string bodyOfRequest(std::string_view bytes, uint32_t command) {
  std::string body;
  const auto take = [&](std::string_view part) {
    body += part;
    return true;
  };
  eachMessage(bytes, kRequestField, [&](std::string_view request) {
    return eachMessage(request, static_cast<int>(command), take);
  });
  return body;
}

std::string packResponse(uint32_t command, const MessageLite& response) {
  return pack(kResponseField, "", command, response);
}

std::string packHead(const RspHead& head) {
  return pack(kResponseField, "", kHeadField, head);
}

RspHead headOf(std::string_view response) {
  RspHead head;
  return unpack(response, kResponseField, kHeadField, head) ? head : RspHead();
}

}  // namespace zelvar
