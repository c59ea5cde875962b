#include <QDateTime>
#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "base/Bytes.h"
#include "platform/foundation/records/PropertyListForms.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Dates.h"

// The file is a header, the objects, a table of their places and a trailer that tells the widths of
// places and object numbers. The high half of an object's first byte is its kind, the low half its
// size, or 15 when the size follows as an integer object.

namespace platform {
namespace {

constexpr std::string_view kHeader = "bplist00";
constexpr size_t kTrailerSize = 32;
// A list without shared containers has fewer values than bytes. This much more is granted.
constexpr size_t kSpareObjects = 10'000;
constexpr size_t kSpareContent = 1 << 20;
constexpr size_t kMostContent = 64 << 20;

enum ObjectKind : uint8_t {
  kSimple = 0x0,  // 8 = false, 9 = true
  kInteger = 0x1,
  kReal = 0x2,
  kDate = 0x3,
  kBytes = 0x4,
  kAscii = 0x5,
  kUtf16 = 0x6,
  kUid = 0x8,
  kList = 0xA,
  kMap = 0xD,
};

int widthOf(uint64_t number) {
  return number <= 0xFF ? 1 : number <= 0xFFFF ? 2 : number <= 0xFFFF'FFFF ? 4 : 8;
}

void writeNumber(base::ByteWriter& out, uint64_t number, int width) {
  for (int shift = (width - 1) * 8; shift >= 0; shift -= 8) {
    out.write<uint8_t>(static_cast<uint8_t>(number >> shift));
  }
}

class PropertyListWriter {
 public:
  QByteArray write(const QVariant& root) {
    numberWidth_ = widthOf(count(root));
    out_.write(kHeader);
    const uint64_t top = add(root);
    const uint64_t table = out_.size();
    const int placeWidth = widthOf(table);
    for (const uint64_t place : places_) writeNumber(out_, place, placeWidth);
    out_.write<uint32_t>(0).write<uint16_t>(0);
    out_.write<uint8_t>(static_cast<uint8_t>(placeWidth));
    out_.write<uint8_t>(static_cast<uint8_t>(numberWidth_));
    out_.write<uint64_t>(places_.size()).write<uint64_t>(top).write<uint64_t>(table);
    return QByteArray::fromStdString(out_.bytes());
  }

 private:
  static uint64_t count(const QVariant& value) {
    uint64_t total = 1;
    if (value.typeId() == QMetaType::QVariantList) {
      for (const QVariant& element : value.toList()) total += count(element);
    } else if (value.typeId() == QMetaType::QVariantMap) {
      for (const QVariant& element : value.toMap()) total += 1 + count(element);
    }
    return total;
  }

  /// Writes the object behind those it holds and returns its number.
  uint64_t add(const QVariant& value) {
    switch (value.typeId()) {
      case QMetaType::QVariantList:
        return addList(value.toList());
      case QMetaType::QVariantMap:
        return addMap(value.toMap());
      case QMetaType::QString:
        return addText(value.toString());
      default:
        return addSimple(value);
    }
  }

  uint64_t begin() {
    places_.push_back(out_.size());
    return places_.size() - 1;
  }

  void mark(ObjectKind kind, size_t size) {
    out_.write<uint8_t>(static_cast<uint8_t>(kind << 4 | std::min<size_t>(size, 15)));
    if (size >= 15) addInteger(size);
  }

  void addInteger(uint64_t number) {
    const int width = widthOf(number);
    out_.write<uint8_t>(static_cast<uint8_t>(kInteger << 4 | std::countr_zero(unsigned(width))));
    writeNumber(out_, number, width);
  }

  uint64_t addList(const QVariantList& list) {
    std::vector<uint64_t> numbers;
    for (const QVariant& element : list) numbers.push_back(add(element));
    const uint64_t number = begin();
    mark(kList, numbers.size());
    for (const uint64_t element : numbers) writeNumber(out_, element, numberWidth_);
    return number;
  }

  uint64_t addMap(const QVariantMap& map) {
    std::vector<uint64_t> numbers;
    numbers.reserve(static_cast<size_t>(map.size()) * 2);
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
      numbers.push_back(addText(entry.key()));
    }
    for (const QVariant& element : map) numbers.push_back(add(element));
    const uint64_t number = begin();
    mark(kMap, static_cast<size_t>(map.size()));
    for (const uint64_t element : numbers) writeNumber(out_, element, numberWidth_);
    return number;
  }

  uint64_t addText(const QString& text) {
    const uint64_t number = begin();
    const bool isAscii =
        std::all_of(text.begin(), text.end(), [](QChar c) { return c < QChar(128); });
    mark(isAscii ? kAscii : kUtf16, static_cast<size_t>(text.size()));
    if (isAscii) {
      out_.write(viewOf(text.toLatin1()));
    } else {
      for (const QChar c : text) out_.write<uint16_t>(c.unicode());
    }
    return number;
  }

  uint64_t addUid(uint32_t target) {
    const uint64_t number = begin();
    const int width = widthOf(target);
    out_.write<uint8_t>(static_cast<uint8_t>(kUid << 4 | (width - 1)));
    writeNumber(out_, target, width);
    return number;
  }

  uint64_t addSimple(const QVariant& value) {
    if (value.metaType() == QMetaType::fromType<PropertyListUid>()) {
      return addUid(value.value<PropertyListUid>().number);
    }
    const uint64_t number = begin();
    switch (value.typeId()) {
      case QMetaType::Bool:
        out_.write<uint8_t>(value.toBool() ? 9 : 8);
        break;
      case QMetaType::LongLong:
        addSigned(value.toLongLong());
        break;
      case QMetaType::ULongLong:  // above the signed range: 16 bytes
        out_.write<uint8_t>(kInteger << 4 | 4)
            .write<uint64_t>(0)
            .write<uint64_t>(value.toULongLong());
        break;
      case QMetaType::Double:
        out_.write<uint8_t>(kReal << 4 | 3).write<double>(value.toDouble());
        break;
      case QMetaType::QDateTime: {
        const int64_t ms = value.toDateTime().toMSecsSinceEpoch() - kReferenceDateMs;
        out_.write<uint8_t>(kDate << 4 | 3).write<double>(static_cast<double>(ms) / 1000);
        break;
      }
      default: {
        const QByteArray bytes = value.toByteArray();
        mark(kBytes, static_cast<size_t>(bytes.size()));
        out_.write(viewOf(bytes));
      }
    }
    return number;
  }

  /// Negative numbers always take eight bytes: shorter ones are read as unsigned.
  void addSigned(int64_t number) {
    if (number >= 0) return addInteger(static_cast<uint64_t>(number));
    out_.write<uint8_t>(kInteger << 4 | 3).write<int64_t>(number);
  }

  base::ByteWriter out_;
  std::vector<uint64_t> places_;
  int numberWidth_ = 1;
};

class PropertyListReader {
 public:
  explicit PropertyListReader(const QByteArray& bytes)
      : bytes_(viewOf(bytes)),
        valuesLeft_(kSpareObjects + bytes_.size()),
        budget_(std::min(kMostContent, kSpareContent + 16 * bytes_.size())) {}

  QVariant read() {
    if (bytes_.size() < kHeader.size() + kTrailerSize || !bytes_.starts_with(kHeader)) return {};
    base::ByteReader trailer(bytes_.substr(bytes_.size() - kTrailerSize + 6));
    placeWidth_ = trailer.read<uint8_t>();
    numberWidth_ = trailer.read<uint8_t>();
    count_ = trailer.read<uint64_t>();
    const auto top = trailer.read<uint64_t>();
    table_ = trailer.read<uint64_t>();
    const bool fits = placeWidth_ >= 1 && placeWidth_ <= 8 && numberWidth_ >= 1 &&
                      numberWidth_ <= 8 && table_ <= bytes_.size() - kTrailerSize &&
                      count_ <= (bytes_.size() - kTrailerSize - table_) / placeWidth_;
    if (!fits) return {};
    const QVariant value = object(top, kDeepestPropertyList);
    return failed_ ? QVariant() : value;
  }

 private:
  static uint64_t number(std::string_view bytes) {
    uint64_t value = 0;
    for (const char byte : bytes) value = value << 8 | static_cast<uint8_t>(byte);
    return value;
  }

  QVariant fail() {
    failed_ = true;
    return {};
  }

  /// Objects may be named many times, so a small file can describe a giant value: values and
  /// their content both count against budgets that grow with the size of the input.
  std::string_view take(base::ByteReader& from, uint64_t size) {
    if (size > budget_) from.fail();
    const std::string_view bytes = from.take(size);
    budget_ -= std::min<uint64_t>(budget_, bytes.size() + 1);
    return bytes;
  }

  QVariant object(uint64_t index, int depth) {
    if (failed_ || depth == 0 || index >= count_ || budget_ == 0 || valuesLeft_ == 0) return fail();
    --valuesLeft_;
    const uint64_t place = number(bytes_.substr(table_ + index * placeWidth_, placeWidth_));
    if (place < kHeader.size() || place >= table_) return fail();
    base::ByteReader in(bytes_.substr(place, table_ - place));
    const auto mark = in.read<uint8_t>();
    const QVariant value = body(in, static_cast<ObjectKind>(mark >> 4), mark & 15, depth);
    return in.ok() && value.isValid() ? value : fail();
  }

  QVariant body(base::ByteReader& in, ObjectKind kind, uint64_t size, int depth) {
    switch (kind) {
      case kSimple:
        return size == 8 || size == 9 ? QVariant(size == 9) : QVariant();
      case kInteger:
        return integer(take(in, uint64_t{1} << size));
      case kReal:
        if (size == 2) return static_cast<double>(in.read<float>());
        return size == 3 ? QVariant(in.read<double>()) : QVariant();
      case kDate:
        return size == 3 ? date(in.read<double>()) : QVariant();
      case kUid:
        return uid(take(in, size + 1));
      default:
        break;
    }
    if (size == 15) {
      const auto mark = in.read<uint8_t>();
      if (mark >> 4 != kInteger || (mark & 15) > 3) return {};
      size = number(in.take(size_t{1} << (mark & 15)));
    }
    switch (kind) {
      case kBytes:
        return bytesOf(take(in, size));
      case kAscii: {
        const std::string_view text = take(in, size);
        return in.ok() ? QString::fromLatin1(text.data() ? text.data() : "",
                                             static_cast<qsizetype>(text.size()))
                       : QVariant();
      }
      case kUtf16:
        return size <= bytes_.size() ? utf16(take(in, size * 2)) : QVariant();
      case kList:
        return list(in, size, depth);
      case kMap:
        return map(in, size, depth);
      default:
        return {};
    }
  }

  static QVariant integer(std::string_view bytes) {
    if (bytes.size() == 16) {  // signed, of which we can hold what fits into 64 bits
      const uint64_t high = number(bytes.substr(0, 8));
      const uint64_t low = number(bytes.substr(8));
      if (high == 0) return low >> 63 ? QVariant(qulonglong{low}) : QVariant(qlonglong(low));
      return high == ~uint64_t{0} && low >> 63 ? QVariant(qlonglong(low)) : QVariant();
    }
    return bytes.empty() || bytes.size() > 8 ? QVariant() : QVariant(qlonglong(number(bytes)));
  }

  static QVariant uid(std::string_view bytes) {
    const uint64_t target = number(bytes);
    if (bytes.empty() || bytes.size() > 8 || target > UINT32_MAX) return {};
    return QVariant::fromValue(PropertyListUid{static_cast<uint32_t>(target)});
  }

  static QVariant date(double seconds) {
    if (!(std::abs(seconds) < 1e12)) return {};
    const int64_t ms = std::llround(seconds * 1000) + kReferenceDateMs;
    return QDateTime::fromMSecsSinceEpoch(ms, Qt::UTC);
  }

  static QVariant utf16(std::string_view bytes) {
    QString text(static_cast<qsizetype>(bytes.size() / 2), Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); ++i) {
      text[i] =
          QChar(base::ByteReader::numberAt<uint16_t>(bytes.data() + i * 2, base::ByteOrder::big));
    }
    return text;
  }

  /// The objects whose numbers come next.
  QVariantList objects(base::ByteReader& in, uint64_t size, int depth) {
    QVariantList values;
    for (uint64_t i = 0; i < size && in.ok() && !failed_; ++i) {
      values << object(number(take(in, numberWidth_)), depth - 1);
    }
    return values;
  }

  QVariant list(base::ByteReader& in, uint64_t size, int depth) { return objects(in, size, depth); }

  QVariant map(base::ByteReader& in, uint64_t size, int depth) {
    const QVariantList keys = objects(in, size, depth);
    const QVariantList values = objects(in, size, depth);
    if (keys.size() != values.size()) return {};
    QVariantMap map;
    for (qsizetype i = 0; i < keys.size(); ++i) {
      if (keys[i].typeId() != QMetaType::QString) return {};
      map.insert(keys[i].toString(), values[i]);
    }
    return map;
  }

  const std::string_view bytes_;
  uint64_t valuesLeft_;
  uint64_t budget_;  // bytes of content
  uint8_t placeWidth_ = 0;
  uint8_t numberWidth_ = 0;
  uint64_t count_ = 0;
  uint64_t table_ = 0;
  bool failed_ = false;
};

}  // namespace

QByteArray writeBinaryPropertyList(const QVariant& value) {
  return PropertyListWriter().write(value);
}

QVariant readBinaryPropertyList(const QByteArray& bytes) {
  return PropertyListReader(bytes).read();
}

}  // namespace platform
