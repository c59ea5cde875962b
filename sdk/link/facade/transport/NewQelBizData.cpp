#include "sdk/link/facade/transport/NewQelBizData.h"

const platform::RecordTable& NewQelBizRetryInfo::fields() {
  using platform::field;
  using Info = NewQelBizRetryInfo;
  static const auto table = platform::RecordTable::of<Info>(
      "NewQelBizRetryInfo", nullptr,
      {field<&Info::flag>("flag"), field<&Info::retryCount>("retryCount"),
       field<&Info::pkgId>("pkgId"), field<&Info::detail>("detail")});
  return table;
}
