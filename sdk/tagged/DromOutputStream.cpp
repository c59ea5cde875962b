#include "sdk/tagged/DromOutputStream.h"

#include "base/Bytes.h"
#include "base/Format.h"
#include "sdk/tagged/DromErrors.h"

namespace qelkel {
namespace {

template <class T>
std::string bigEndian(T value) {
  return base::ByteWriter().write<T>(value).bytes();
}

template <class T>
bool fits(int64_t value) {
  return value >= std::numeric_limits<T>::min() && value <= std::numeric_limits<T>::max();
}

}  // namespace

void DromOutputStream::append(std::string_view bytes) {
  if (bytes.size() > room_ - bytes_.size()) throw DromNotEnoughBuff("not enough buffer");
  bytes_.append(bytes);
}

void DromOutputStream::writeHead(Type type, int tag) {
  const auto code = static_cast<uint8_t>(type);
  if (tag < 15) {
    const char head = static_cast<char>(tag << 4 | code);
    append({&head, 1});
  } else {
    const char head[] = {static_cast<char>(0xF0 | code), static_cast<char>(tag)};
    append({head, 2});
  }
}

void DromOutputStream::writeInteger(int64_t value, int tag) {
  if (value == 0) {
    writeHead(Type::Zero, tag);
  } else if (fits<int8_t>(value)) {
    writeHead(Type::Int8, tag);
    append(bigEndian<int8_t>(static_cast<int8_t>(value)));
  } else if (fits<int16_t>(value)) {
    writeHead(Type::Int16, tag);
    append(bigEndian<int16_t>(static_cast<int16_t>(value)));
  } else if (fits<int32_t>(value)) {
    writeHead(Type::Int32, tag);
    append(bigEndian<int32_t>(static_cast<int32_t>(value)));
  } else {
    writeHead(Type::Int64, tag);
    append(bigEndian<int64_t>(value));
  }
}

void DromOutputStream::write(float value, int tag) {
  writeHead(Type::Float, tag);
  append(bigEndian<float>(value));
}

void DromOutputStream::write(double value, int tag) {
  writeHead(Type::Double, tag);
  append(bigEndian<double>(value));
}

void DromOutputStream::write(const std::string& text, int tag) {
  if (text.size() > kTextLimit) {
    throw DromDecodeInvalidValue(base::format("invalid string size, tag: %d, size: %u", tag,
                                              static_cast<unsigned>(text.size())));
  }
  if (text.size() <= 255) {
    writeHead(Type::String1, tag);
    append(bigEndian<uint8_t>(static_cast<uint8_t>(text.size())));
  } else {
    writeHead(Type::String4, tag);
    append(bigEndian<uint32_t>(static_cast<uint32_t>(text.size())));
  }
  append(text);
}

void DromOutputStream::write(const Bytes& bytes, int tag) {
  writeHead(Type::SimpleList, tag);
  writeHead(Type::Int8, 0);
  writeInteger(static_cast<int64_t>(bytes.size()), 0);
  append(bytes);
}

}  // namespace qelkel
