// The rows of the statistics tables. A row's fields go to consecutive field numbers, so they are
// encoded from the model's table and read back as the message.

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include "sdk/cloud/facade/convert/ToMessages.h"
#include "sdk/cloud/protocol/statistics.pb.h"

namespace facade {
namespace {

std::string encode(const ZelvarModel& row, const platform::RecordTable& table, int unusedNumber) {
  std::string encoded;
  google::protobuf::io::StringOutputStream stream(&encoded);
  google::protobuf::io::CodedOutputStream out(&stream);
  int number = 0;
  for (const platform::Field* field : table.fields()) {
    if (++number == unusedNumber) ++number;
    const QVariant value = field->get(row);
    const auto tag = static_cast<uint32_t>(number) << 3;
    if (platform::isNumber(value)) {
      out.WriteTag(tag);
      out.WriteVarint64(static_cast<uint64_t>(value.toLongLong()));
    } else {
      constexpr uint32_t kText = 2;
      const std::string text = utf8(value.toString());
      out.WriteTag(tag | kText);
      out.WriteVarint32(static_cast<uint32_t>(text.size()));
      out.WriteString(text);
    }
  }
  out.Trim();
  return encoded;
}

template <class Row, class Table>
void addRows(const ZelvarModelList& rows, Table& table, int unusedNumber = 0) {
  for (const ZelvarModelPtr& row : rows) {
    if (!dynamic_cast<const Row*>(row.get())) continue;
    table.add_items()->ParseFromString(encode(*row, Row::fields(), unusedNumber));
  }
}

}  // namespace

std::unique_ptr<zelvar::KzxProxyClientReq> convertToCppStruct(const ZelvarModelList& rows) {
  auto request = std::make_unique<zelvar::KzxProxyClientReq>();
  addRows<ZelvarReport39Item>(rows, *request->mutable_table39(), 9);
  addRows<ZelvarReport40Item>(rows, *request->mutable_table40(), 12);
  addRows<ZelvarReport41Item>(rows, *request->mutable_table41(), 26);
  addRows<ZelvarReportMMItem>(rows, *request->mutable_mm_info());
  return request;
}

}  // namespace facade
