#include "sdk/transfer/download/TZDownloadStrategyResult.h"

using platform::field;
using platform::RecordTable;

const RecordTable& IPItem::fields() {
  static const auto table = RecordTable::of<IPItem>(
      "IPItem", nullptr,
      {field<&IPItem::apn>("apn"), field<&IPItem::ip>("ip"), field<&IPItem::port>("port")});
  return table;
}

const RecordTable& TZDownloadStrategyResult::fields() {
  static const auto table = RecordTable::of<TZDownloadStrategyResult>(
      "TZDownloadStrategyResult", nullptr,
      {field<&TZDownloadStrategyResult::useHost>("useHost"),
       field<&TZDownloadStrategyResult::ipItem>("ipItem")});
  return table;
}

QString TZDownloadStrategyResult::address() const {
  if (ip().isEmpty()) return {};
  return ipItem->port.isEmpty() ? ipItem->ip : ipItem->ip + ':' + ipItem->port;
}
