#pragma once

#include <QVariant>

#include "platform/foundation/Record.h"
#include "sdk/tagged/DromErrors.h"
#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

/// The tagged codec for the phone's own values: numbers, texts, bytes, lists, maps under texts or
/// numbers, and records whose table gives each field its tag. One thread at a time.

/// What every failure of these streams is thrown as.
using DROM_ERROR = qelkel::DromException;

class NewQEL_DromOutputStream : private qelkel::DromOutputStream {
 public:
  QByteArray data() const { return QByteArray::fromStdString(bytes()); }

  /// None is left out, unless it is required.
  void writeAnything(const QVariant& value, int tag, bool required);
  /// The fields alone, by ascending tag. A required one that holds none is written empty.
  void writeRecord(const platform::Record& record);

 private:
  void writeList(const QVariantList& list, int tag);
  template <class Map>
  void writeMap(const Map& map, int tag);
};

/// Borrows its bytes. Fields are asked for by ascending tag.
class NewQEL_DromInputStream : private qelkel::DromInputStream {
 public:
  explicit NewQEL_DromInputStream(QByteArrayView data)
      : DromInputStream({data.data(), static_cast<size_t>(data.size())}) {}

  /// The field as what the bytes say it is; a struct, also inside a list or map, as a record of the
  /// class given. None for an absent field and for a text that is empty or no UTF-8.
  QVariant readAnything(int tag, bool required, const platform::RecordTable* records = nullptr);
  /// An absent number keeps its value, any other absent field becomes none.
  void readRecord(platform::Record& record);

 private:
  template <class Value>
  Value readAs(int tag);
  QVariant readList(int tag, const platform::RecordTable* records);
  QVariant readMap(int tag, const platform::RecordTable* records);
  QVariant readObject(int tag, const platform::RecordTable* records);
};
