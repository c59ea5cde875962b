#include "sdk/login/store/tickets/MemAppidSig.h"

#include "sdk/login/store/RecordValues.h"

using platform::field;

const platform::RecordTable& MemSigManager::fields() {
  static const auto table = platform::RecordTable::of<MemSigManager>(
      "MemSigManager", nullptr, {field<&MemSigManager::sigDict>("sigDict")});
  return table;
}

const platform::RecordTable& MemAppidSig::fields() {
  static const auto table = platform::RecordTable::of<MemAppidSig>(
      "MemAppidSig", nullptr,
      {field<&MemAppidSig::memSigManager>("memSigManager"), field<&MemAppidSig::dwAppid>("dwAppid"),
       field<&MemAppidSig::dwPriority>("dwPriority"), field<&MemAppidSig::dwTime>("dwTime"),
       field<&MemAppidSig::dwExpTime>("dwExpTime")});
  return table;
}
