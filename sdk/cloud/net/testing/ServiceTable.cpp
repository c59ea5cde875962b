#include "sdk/cloud/net/testing/ServiceTable.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <gtest/gtest.h>

#include <cctype>

#include "base/Simulation.h"
#include "base/Text.h"
#include "sdk/cloud/net/testing/ScriptedContext.h"

namespace cloud::testing {
namespace {

using google::protobuf::io::CodedInputStream;
using google::protobuf::io::CodedOutputStream;

std::string readable(const std::string& bytes) {
  const bool isText = std::all_of(bytes.begin(), bytes.end(), [](unsigned char each) {
    return std::isprint(each) != 0 || each >= 0x80;
  });
  return isText ? "'" + bytes + "'" : "x" + base::toHex(bytes);
}

}  // namespace

std::string fieldsOf(const std::string& bytes) {
  CodedInputStream input(reinterpret_cast<const uint8_t*>(bytes.data()),
                         static_cast<int>(bytes.size()));
  std::string text;
  while (const uint32_t tag = input.ReadTag()) {
    uint64_t number = 0;
    uint32_t size = 0;
    std::string value;
    switch (tag & 7) {
      case 0:
        input.ReadVarint64(&number);
        value = std::to_string(number);
        break;
      case 1:
        input.ReadLittleEndian64(&number);
        value = std::to_string(std::bit_cast<double>(number));
        break;
      default:
        input.ReadVarint32(&size);
        input.ReadString(&value, static_cast<int>(size));
        value = readable(value);
    }
    text += (text.empty() ? "" : " ") + std::to_string(tag >> 3) + ":" + value;
  }
  return text;
}

Fields& Fields::add(int number, uint64_t value) {
  google::protobuf::io::StringOutputStream target(&bytes_);
  CodedOutputStream output(&target);
  output.WriteTag(static_cast<uint32_t>(number) << 3);
  output.WriteVarint64(value);
  return *this;
}

Fields& Fields::add(int number, const std::string& bytes) {
  google::protobuf::io::StringOutputStream target(&bytes_);
  CodedOutputStream output(&target);
  output.WriteTag(static_cast<uint32_t>(number) << 3 | 2);
  output.WriteVarint32(static_cast<uint32_t>(bytes.size()));
  output.WriteString(bytes);
  return *this;
}

void checkServices(const std::vector<ServiceCase>& cases) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  std::shared_ptr<ScriptedContext> context;
  machine.call(phone, [&] {
    context = std::make_shared<ScriptedContext>();
    registerContext(context);
  });
  const std::string damaged = "\xff\xff";

  for (const ServiceCase& each : cases) {
    SCOPED_TRACE(each.name);
    const auto number = *base::toNumber<uint32_t>(base::split(each.command, '.').back());
    const std::string response =
        Fields().add(2, Fields().add(static_cast<int>(number), each.response));

    const auto ask = [&](int code, const std::string& bytes) {
      const Said said;
      context->sent.clear();
      context->on(number, [&](const auto&, int& result) {
        result = code;
        return bytes;
      });
      machine.call(phone, [&] { each.call(said); });
      machine.run();
      EXPECT_EQ(said.lines().size(), 1u);
      return said.lines().empty() ? "" : said.lines().front();
    };
    const auto with = [](const char* values, int code) {
      return values + std::string(*values ? " " : "") + std::to_string(code);
    };

    EXPECT_EQ(ask(0, response), with(each.success, 0));
    if (context->sent.size() == 1) {
      EXPECT_EQ(context->sent.front().command, each.command);
      EXPECT_EQ(fieldsOf(zelvar::bodyOfRequest(context->sent.front().bytes, number)), each.request);
    } else {
      ADD_FAILURE() << "sent " << context->sent.size() << " requests";
    }
    EXPECT_EQ(ask(1013, ""), with(each.refused, 1013));
    EXPECT_EQ(ask(0, damaged), with(each.unread, responseNotRead));
    context->uin = 0;
    EXPECT_EQ(ask(0, response), with(each.unread, notSignedIn));
    EXPECT_TRUE(context->sent.empty());
    context->uin = 10'001;
  }
}

}  // namespace cloud::testing
