#pragma once

#include <QJsonObject>

#include "platform/foundation/records/Record.h"

/// One item of the operations service, with the fields that all boards share. One thread at a time.
class ZVAdvenoModel : public platform::Record {
 public:
  QString adInfo;  // the item's id
  QVariant adtype;
  QVariant boardid;
  QString bosstrace;
  QString postrace;

  /// Takes over one item of a strategy response.
  void initWithInfo(const QJsonObject& item);

  /// What only this board knows.
  const QVariantMap& extdata() const { return extdata_; }
  virtual void setExtdata(const QVariantMap& extdata) { extdata_ = extdata; }

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 protected:
  /// Null when the value is missing or of another kind.
  QString extText(const QString& key) const;
  /// Also from a text; 0 for anything else.
  int64_t extNumber(const QString& key) const { return extdata_.value(key).toLongLong(); }

 private:
  QVariantMap extdata_;
};
