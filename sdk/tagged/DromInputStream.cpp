#include "sdk/tagged/DromInputStream.h"

#include "base/Bytes.h"
#include "base/Format.h"
#include "sdk/tagged/DromErrors.h"

namespace qelkel {
namespace {

/// Far beyond any message, far below what the stack holds.
constexpr int kDeepest = 100;
constexpr size_t kMostElements = 16 << 20;  // bytes

constexpr const char* kAbsentChar = "require field not exist, tag: %d.";
constexpr const char* kIntegerNames[] = {"Char", "Short", "Int32", "Int64"};

DromDecodeMismatch mismatch(const char* wanted, int tag, Type type) {
  return DromDecodeMismatch(base::format("read '%s' type mismatch, tag: %d, get type: %d.", wanted,
                                         tag, static_cast<int>(type)));
}

}  // namespace

DromInputStream::Nesting::Nesting(DromInputStream& stream) : stream_(stream) {
  if (stream_.depth_ >= kDeepest) throw DromDecodeException("fields nested too deep");
  ++stream_.depth_;
}

std::string_view DromInputStream::take(size_t size) {
  if (size > left()) {
    throw DromDecodeException(base::format("buffer overflow when peekBuf, over %u.",
                                           static_cast<unsigned>(bytes_.size())));
  }
  const std::string_view taken = bytes_.substr(at_, size);
  at_ += size;
  return taken;
}

void DromInputStream::grow(size_t size) {
  grown_ += size;
  if (grown_ > kMostElements) throw DromDecodeException("too many elements");
}

template <class T>
T DromInputStream::takeNumber() {
  return base::ByteReader::numberAt<T>(take(sizeof(T)).data(), base::ByteOrder::big);
}

DromInputStream::Head DromInputStream::peekHead() const {
  DromInputStream ahead(*this);
  const auto first = ahead.takeNumber<uint8_t>();
  const Type type = static_cast<Type>(first & 0x0F);
  if (first < 0xF0) return {type, first >> 4, 1};
  return {type, ahead.takeNumber<uint8_t>(), 2};
}

bool DromInputStream::skipToTag(int tag) {
  try {
    while (at_ < bytes_.size()) {
      const Head head = peekHead();
      if (head.tag >= tag) return head.tag == tag && head.type != Type::StructEnd;
      if (head.type == Type::StructEnd) return false;
      at_ += head.size;
      skipField(head.type);
    }
  } catch (const DromDecodeException&) {
    // What follows a damaged field cannot be told apart any more: all of it is absent.
    at_ = bytes_.size();
  }
  return false;
}

void DromInputStream::skipToStructEnd() {
  while (true) {
    const Head head = peekHead();
    at_ += head.size;
    if (head.type == Type::StructEnd) return;
    skipField(head.type);
  }
}

void DromInputStream::skipFields(int64_t count) {
  for (; count > 0; --count) {
    const Head head = peekHead();
    at_ += head.size;
    skipField(head.type);
  }
}

void DromInputStream::skipField(Type type) {
  switch (type) {
    case Type::Int8:
      take(1);
      return;
    case Type::Int16:
      take(2);
      return;
    case Type::Int32:
    case Type::Float:
      take(4);
      return;
    case Type::Int64:
    case Type::Double:
      take(8);
      return;
    case Type::String1:
      take(takeNumber<uint8_t>());
      return;
    case Type::String4:
      take(takeNumber<uint32_t>());
      return;
    case Type::Map:
    case Type::List: {
      const Nesting nesting(*this);
      int32_t count = 0;
      read(count, 0, true);
      skipFields(type == Type::Map ? int64_t{2} * count : count);
      return;
    }
    case Type::StructBegin: {
      const Nesting nesting(*this);
      skipToStructEnd();
      return;
    }
    case Type::StructEnd:
    case Type::Zero:
      return;
    case Type::SimpleList: {
      const Head element = peekHead();
      at_ += element.size;
      if (element.type != Type::Int8) {
        throw DromDecodeMismatch(base::format("skipField with invalid type, type value: %d, %d.",
                                              13, static_cast<int>(element.type)));
      }
      int32_t count = 0;
      read(count, 0, true);
      if (count > 0) take(static_cast<size_t>(count));
      return;
    }
  }
  throw DromDecodeMismatch(
      base::format("skipField with invalid type, type value:%d.", static_cast<int>(type)));
}

bool DromInputStream::takeHead(int tag, bool required, Type& type, const char* absent) {
  if (!skipToTag(tag)) {
    if (!required) return false;
    throw DromDecodeRequireNotExist(base::format(absent, tag));
  }
  const Head head = peekHead();
  at_ += head.size;
  type = head.type;
  return true;
}

bool DromInputStream::enter(Type wanted, const char* name, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type)) return false;
  if (type != wanted) throw mismatch(name, tag, type);
  return true;
}

int64_t DromInputStream::takeInteger(Type type) {
  switch (type) {
    case Type::Int8:
      return takeNumber<int8_t>();
    case Type::Int16:
      return takeNumber<int16_t>();
    case Type::Int32:
      return takeNumber<int32_t>();
    case Type::Int64:
      return takeNumber<int64_t>();
    default:
      return 0;
  }
}

bool DromInputStream::readInteger(int64_t& value, int width, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type, width == 0 ? kAbsentChar : kAbsent)) return false;
  if (type != Type::Zero && static_cast<int>(type) > width) {
    throw mismatch(kIntegerNames[width], tag, type);
  }
  value = takeInteger(type);
  return true;
}

int32_t DromInputStream::readCount(const char* complaint, int tag) {
  int32_t count = 0;
  read(count, 0, true);
  if (count < 0) throw DromDecodeInvalidValue(base::format(complaint, tag, count));
  return count;
}

void DromInputStream::read(float& value, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type)) return;
  if (type == Type::Zero) {
    value = 0;
  } else if (type == Type::Float) {
    value = takeNumber<float>();
  } else {
    throw mismatch("Float", tag, type);
  }
}

void DromInputStream::read(double& value, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type)) return;
  if (type == Type::Zero) {
    value = 0;
  } else if (type == Type::Float) {
    value = takeNumber<float>();
  } else if (type == Type::Double) {
    value = takeNumber<double>();
  } else {
    throw mismatch("Double", tag, type);
  }
}

void DromInputStream::read(std::string& text, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type)) return;
  if (type == Type::String1) {
    text = take(takeNumber<uint8_t>());
  } else if (type == Type::String4) {
    const auto size = takeNumber<uint32_t>();
    if (size > kTextLimit) {
      throw DromDecodeInvalidValue(
          base::format("invalid string size, tag: %d, size: %d", tag, static_cast<int>(size)));
    }
    text = take(size);
  } else {
    throw mismatch("string", tag, type);
  }
}

void DromInputStream::read(Bytes& bytes, int tag, bool required) {
  Type type{};
  if (!takeHead(tag, required, type)) return;
  if (type == Type::SimpleList) {
    const Head element = peekHead();
    at_ += element.size;
    if (element.type != Type::Int8) {
      throw DromDecodeMismatch(base::format("type mismatch, tag: %d, type: %d, %d", tag, 13,
                                            static_cast<int>(element.type)));
    }
    const int32_t size = readCount("invalid size, tag: %d, type: 13, 0, size: %d", tag);
    bytes.assign(take(static_cast<size_t>(size)));
  } else if (type == Type::List) {
    const int32_t size = readCount("invalid size, tag: %d, type: 9, size: %d", tag);
    bytes.clear();
    for (int32_t i = 0; i < size; ++i) {
      int8_t byte = 0;
      read(byte, 0, true);
      bytes.push_back(static_cast<char>(byte));
    }
  } else {
    throw DromDecodeMismatch(
        base::format("type mismatch, tag: %d, type: %d", tag, static_cast<int>(type)));
  }
}

}  // namespace qelkel
