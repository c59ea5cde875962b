#include "sdk/login/wire/TlvList.h"

#include <algorithm>

void TlvList::add(AuthexTlvPtr record) {
  if (record) records_.push_back(std::move(record));
}

void TlvList::addBytes(uint16_t tag, const QByteArray& value) {
  add(std::make_shared<AuthexTlv_Buff>(tag, value));
}

void TlvList::set(AuthexTlvPtr record) {
  if (!record) return;
  removeIf([&](uint16_t tag) { return tag == record->wTlvT; });
  add(std::move(record));
}

AuthexTlvPtr TlvList::find(uint16_t tag) const {
  const auto found = std::find_if(records_.rbegin(), records_.rend(),
                                  [tag](const auto& record) { return record->wTlvT == tag; });
  return found == records_.rend() ? nullptr : *found;
}

void TlvList::fields(Fields& f) {
  if (f.reads()) return read(f);
  QByteArray bytes;
  for (const AuthexTlvPtr& record : records_) {
    if (record->encode(bytes) != 0) f.fail();
  }
  f.count<uint16_t>(records_.size());
  f(field::rest(bytes));
}

void TlvList::read(Fields& f) {
  records_.clear();
  for (size_t left = f.count<uint16_t>(0); left > 0; --left) {
    uint16_t tag = 0;
    QByteArray value;
    f(tag, value);
    AuthexTlvPtr record = factory_(tag);
    if (!f.ok() || !Fields::read(value, *record)) {
      damagedTag_ = tag;
      return f.fail();
    }
    add(std::move(record));
  }
}
