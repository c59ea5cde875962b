#include "sdk/login/store/tickets/MemSig.h"

#include "sdk/login/store/log/AuthexLog.h"

using platform::field;

const platform::RecordTable& MemSig::fields() {
  static const auto table = platform::RecordTable::of<MemSig>(
      "MemSig", nullptr,
      {field<&MemSig::sig>("sig"), field<&MemSig::sigKey>("sigKey"),
       field<&MemSig::sigName>("sigName"), field<&MemSig::dwAppid>("dwAppid"),
       field<&MemSig::dwSigTime>("dwSigTime"), field<&MemSig::dwValidTime>("dwValidTime"),
       field<&MemSig::sigDesc>("sigDesc")});
  return table;
}

QString MemSig::description() const {
  return authexFormat(
      "MemSig Appid=%u, %@(%@), siglen=%lu, sigKeylen=%lu, time=%u, valid=%u",
      {dwAppid, sigName, sigDesc, sig.size(), sigKey.size(), dwSigTime, dwValidTime});
}
