#pragma once

#include <vector>

#include "sdk/login/wire/AuthexTlv.h"
#include "sdk/login/wire/AuthexTlvFactory.h"

/// A 16-bit count and so many records, in order; a field of its own. The factory tells which family
/// the tags belong to. When reading fails, the records before the damaged one stay.
class TlvList {
 public:
  using Factory = AuthexTlvPtr (*)(uint16_t tag);
  TlvList() = default;
  explicit TlvList(Factory factory) : factory_(factory) {}

  /// Null is ignored.
  void add(AuthexTlvPtr record);
  void addBytes(uint16_t tag, const QByteArray& value);
  /// A new record at the end, to be filled.
  template <class Record>
  Record& add() {
    const auto record = std::make_shared<Record>();
    add(record);
    return *record;
  }
  /// Takes the place of the records with its tag.
  void set(AuthexTlvPtr record);
  template <class Predicate>
  void removeIf(Predicate goes) {
    std::erase_if(records_, [&](const AuthexTlvPtr& record) { return goes(record->wTlvT); });
  }

  /// The last record with the tag, or null.
  AuthexTlvPtr find(uint16_t tag) const;
  template <class Record>
  std::shared_ptr<Record> find(uint16_t tag = Record::kTag) const {
    return std::dynamic_pointer_cast<Record>(find(tag));
  }
  /// The value of an opaque record; null when there is none.
  QByteArray bytes(uint16_t tag) const { return buffOf(find(tag)); }

  size_t size() const { return records_.size(); }
  auto begin() const { return records_.begin(); }
  auto end() const { return records_.end(); }
  /// The tag of the record at which reading failed.
  uint16_t damagedTag() const { return damagedTag_; }

  void fields(Fields& f);

 private:
  void read(Fields& f);

  Factory factory_ = AuthexTlvFactory::initTlvWithTag;
  std::vector<AuthexTlvPtr> records_;
  uint16_t damagedTag_ = 0;
};
