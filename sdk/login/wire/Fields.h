#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>
#include <concepts>
#include <limits>
#include <optional>
#include <vector>

#include "base/Bytes.h"
#include "sdk/login/wire/Primitives.h"

/// The one reader and writer of the login protocols. A record lists its fields once, in wire order,
///
///   void fields(Fields& f) { f(wFaceId, cAge, field::count8(sNickName)); }
///
/// and that list serves both directions. Numbers are big-endian; text (UTF-8) and bytes stand
/// behind a 16-bit count unless a kind from `field` says otherwise. After the first field that does
/// not fit, nothing more is read or written. Any thread.
class Fields {
 public:
  explicit Fields(base::ByteReader& in) : in_(&in) {}
  explicit Fields(QByteArray& out) : out_(&out) {}

  template <class... Field>
  void operator()(Field&&... all) {
    ((ok() ? code(all) : void()), ...);
  }

  bool reads() const { return in_ != nullptr; }
  bool ok() const { return result_ == 0; }
  /// 0, or the negative code of the first failure.
  int result() const { return result_; }
  void fail(int code = -1) { result_ = ok() ? code : result_; }
  /// What has not been read yet; 0 when writing.
  size_t left() const { return in_ ? in_->left() : 0; }

  /// Reads `size` bytes, or writes the value whatever its size.
  void raw(QByteArray& bytes, size_t size);
  void raw(QString& text, size_t size);

  /// The count of what follows: the one that was read, or the given one if it fits the width.
  template <std::integral Width>
  size_t count(size_t known) {
    if (known > static_cast<size_t>(std::numeric_limits<Width>::max()) && !reads()) fail();
    auto number = static_cast<Width>(known);
    (*this)(number);
    return ok() && number > 0 ? static_cast<size_t>(number) : 0;
  }

  template <std::integral Width, class Value>
  void counted(Value& value) {
    raw(value, count<Width>(reads() ? 0 : sizeOf(value)));
  }

  /// Appends the fields as a whole, or nothing. The result is 0 or negative.
  template <class... Field>
  static int append(QByteArray& out, Field&&... all) {
    const qsizetype before = out.size();
    Fields writer(out);
    writer(all...);
    if (!writer.ok()) out.truncate(before);
    return writer.result();
  }
  /// Null when a field does not fit its count.
  template <class... Field>
  static QByteArray write(Field&&... all) {
    QByteArray bytes("");
    return append(bytes, all...) == 0 ? bytes : QByteArray();
  }
  /// Bytes behind the last field are ignored.
  template <class... Field>
  static bool read(const QByteArray& bytes, Field&&... all) {
    base::ByteReader in(viewOf(bytes));
    Fields reader(in);
    reader(all...);
    return reader.ok();
  }

 private:
  static size_t sizeOf(const QByteArray& bytes) { return static_cast<size_t>(bytes.size()); }
  static size_t sizeOf(const QString& text) { return sizeOf(text.toUtf8()); }

  template <std::integral Number>
  void code(Number& number) {
    if (!reads()) {
      const auto ordered = base::ByteReader::numberAt<Number>(
          reinterpret_cast<const char*>(&number), base::ByteOrder::big);
      out_->append(reinterpret_cast<const char*>(&ordered), sizeof ordered);
    } else if (left() < sizeof number) {
      fail();
    } else {
      number = in_->read<Number>();
    }
  }
  void code(QByteArray& bytes) { counted<uint16_t>(bytes); }
  void code(QString& text) { counted<uint16_t>(text); }
  void code(std::invocable<Fields&> auto& kind) { kind(*this); }
  template <class Record>
  requires requires(Record& record, Fields& all) { record.fields(all); }
  void code(Record& record) { record.fields(*this); }

  base::ByteReader* in_ = nullptr;
  QByteArray* out_ = nullptr;
  int result_ = 0;
};

/// The kinds of field beside plain numbers, counted text and counted bytes.
namespace field {

/// Text or bytes behind a count of one byte.
template <class Value>
auto count8(Value& value) {
  return [&value](Fields& f) { f.counted<uint8_t>(value); };
}

/// Bytes without a count, of a size that both sides know.
inline auto fixed(QByteArray& bytes, size_t size = kAuthexKeySize) {
  return [&bytes, size](Fields& f) { f.raw(bytes, size); };
}

/// Text or bytes up to the end.
template <class Value>
auto rest(Value& value) {
  return [&value](Fields& f) { f.raw(value, f.left()); };
}

/// Counted text of which at most so many bytes are written.
inline auto cut(QString& text, qsizetype most) {
  return [&text, most](Fields& f) {
    QByteArray bytes = text.toUtf8().left(most);
    f.reads() ? f(text) : f(bytes);
  };
}

/// Written as given, ignored when read.
template <std::integral Number>
auto constant(Number value = 0) {
  return [value](Fields& f) { f(Number(value)); };
}

/// Counted bytes that are written empty and skipped when read.
template <std::integral Width = uint16_t>
auto reserved() {
  return [](Fields& f) {
    QByteArray ignored;
    f.counted<Width>(ignored);
  };
}

/// A count, then so many numbers or records. The list grows only by what has been read.
template <std::integral Width, class Element>
auto list(std::vector<Element>& elements) {
  return [&elements](Fields& f) {
    const size_t count = f.count<Width>(elements.size());
    if (f.reads()) elements.clear();
    for (size_t i = 0; i < count && f.ok(); ++i) {
      f(f.reads() ? elements.emplace_back() : elements[i]);
    }
  };
}

/// A count, then so many tags with counted bytes; count, tag and length have the same width.
template <std::integral Width>
auto items(QMap<int, QByteArray>& byTag) {
  return [&byTag](Fields& f) {
    const size_t count = f.count<Width>(static_cast<size_t>(byTag.size()));
    auto written = byTag.cbegin();
    for (size_t i = 0; i < count && f.ok(); ++i) {
      auto tag = static_cast<Width>(f.reads() ? 0 : written.key());
      QByteArray value = f.reads() ? QByteArray() : *written++;
      f(tag);
      f.counted<Width>(value);
      if (f.reads() && f.ok()) byTag.insert(tag, value);
    }
  };
}

/// Fields that travel as counted cipher text of the chained TEA.
template <std::integral Width, class Inner>
auto sealed(const QByteArray& key, Inner&& inner) {
  return [&key, &inner](Fields& f) {
    QByteArray cipher;
    if (!f.reads()) {
      const QByteArray plain = Fields::write(inner);
      cipher = AuthexUlvoEncrypt(plain, key);
      if (plain.isNull() || cipher.isEmpty()) return f.fail();
    }
    f.counted<Width>(cipher);
    if (!f.reads()) return;
    const auto plain = AuthexUlvoDecrypt(cipher, key);
    if (!plain || !Fields::read(*plain, inner)) f.fail();
  };
}

}  // namespace field

constexpr uint8_t kStartByte = 0x02;
constexpr uint8_t kEndByte = 0x03;

/// The envelope of every login packet: the start byte, the length of the whole packet, the content,
/// the end byte. Null for null content and for more than the length can tell.
QByteArray framed(const QByteArray& content);
/// None unless start byte, length and end byte are right.
std::optional<QByteArray> unframed(const QByteArray& packet);
