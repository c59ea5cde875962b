#pragma once

#include <QVariant>
#include <QtEndian>

#include "platform/foundation/records/Record.h"
#include "sdk/tagged/DromErrors.h"
#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

/// The tagged codec for the phone's own values: numbers, texts, bytes, lists, maps under texts or
/// numbers, and records whose table gives each field its tag. One thread at a time.
/// The app does not use it yet.

class NewQEL_DromPair;

/// What every failure of these streams is thrown as.
using DROM_ERROR = qelkel::DromException;

class NewQEL_DromOutputStream : private qelkel::DromOutputStream {
 public:
  QByteArray data() const;

  /// Without a head; numbers big-endian, in the width of their type.
  void writeBytes(QByteArrayView raw);
  void fillWithSize(qsizetype size) { writeBytes(QByteArray(size, '\0')); }
  template <std::integral T>
  void writeRaw(T number) {
    const T ordered = qToBigEndian(number);
    writeBytes({reinterpret_cast<const char*>(&ordered), sizeof ordered});
  }
  /// A head alone.
  void writeTag(int tag, qelkel::Type type) { writeHead(type, tag); }

  /// None is left out, unless it is required.
  void writeAnything(const QVariant& value, int tag, bool required);
  /// The fields alone, by ascending tag. A required one that holds none is written empty.
  void writeRecord(const platform::Record& record);

 private:
  void writeList(const QVariantList& list, int tag);
  template <class Map>
  void writeMap(const Map& map, int tag);

  /// All up to the last raw bytes, and how much of the codec's own output is among it.
  QByteArray settled_;
  size_t settledFields_ = 0;
};

/// Borrows its bytes. Fields are asked for by ascending tag.
class NewQEL_DromInputStream : private qelkel::DromInputStream {
 public:
  explicit NewQEL_DromInputStream(QByteArrayView data)
      : DromInputStream({data.data(), static_cast<size_t>(data.size())}) {}

  /// The field as what the bytes say it is; a struct, also inside a list or map, as a record of the
  /// class given. None for an absent field and for a text that is empty or no UTF-8.
  QVariant readAnything(int tag, bool required, const platform::RecordTable* records = nullptr);
  /// The same for a list or map, which must be as described.
  QVariant readAnything(int tag, bool required, const NewQEL_DromPair& description,
                        const platform::RecordTable* records = nullptr);
  /// An absent number keeps its value, any other absent field becomes none.
  void readRecord(platform::Record& record);

  using DromInputStream::Head;
  /// None at the end of the data. The first leaves the head to be read.
  std::optional<Head> peakHead() const;
  std::optional<Head> readHead();
  /// Without a head; numbers big-endian, in the width of their type.
  QByteArray readDataWithSize(size_t size) { return QByteArrayView(take(size)).toByteArray(); }
  void skipWithSize(size_t size) { take(size); }
  template <class Number>
  Number readRaw() {
    return qFromBigEndian<Number>(take(sizeof(Number)).data());
  }

 private:
  template <class Value>
  Value readAs(int tag);
  QVariant readList(int tag, const platform::RecordTable* records);
  QVariant readMap(int tag, const platform::RecordTable* records);
  QVariant readObject(int tag, const platform::RecordTable* records);
};
