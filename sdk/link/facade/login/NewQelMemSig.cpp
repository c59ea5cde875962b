#include "sdk/link/facade/login/NewQelMemSig.h"

const platform::RecordTable& NewQelMemSig::fields() {
  using platform::field;
  using Self = NewQelMemSig;
  static const auto table = platform::RecordTable::of<Self>(
      "NewQelMemSig", nullptr,
      {field<&Self::sigName>("sigName"), field<&Self::dwAppid>("dwAppid"), field<&Self::sig>("sig"),
       field<&Self::sigKey>("sigKey")});
  return table;
}
