#include "sdk/patch/engine/RawValues.h"

#include "base/Process.h"
#include "sdk/patch/runtime/Bridge.h"

namespace patch {
namespace {

/// Objects stand in memory as their number in this list, from 1.
struct StoredObjects {
  std::mutex mutex;
  QVariantList values;
};

template <class T>
QVariant read(const void* place) {
  T value;
  std::memcpy(&value, place, sizeof(T));
  return Bridge<T>::to(value);
}

template <class T>
void write(void* place, const QVariant& number) {
  const T value = Bridge<T>::from(number);
  std::memcpy(place, &value, sizeof(T));
}

QVariant readBool(const void* place) {
  return (*static_cast<const uint8_t*>(place) & 1) != 0;
}

struct NumberType {
  char code;
  QVariant (*read)(const void*);
  void (*write)(void*, const QVariant&);
};

template <class T>
constexpr NumberType typeOf(char code) {
  return {code, read<T>, write<T>};
}

constexpr NumberType kNumberTypes[] = {
    typeOf<int8_t>('c'),          typeOf<uint8_t>('C'),  typeOf<int16_t>('s'),
    typeOf<uint16_t>('S'),        typeOf<int32_t>('i'),  typeOf<uint32_t>('I'),
    typeOf<int64_t>('l'),         typeOf<uint64_t>('L'), typeOf<int64_t>('q'),
    typeOf<uint64_t>('Q'),        typeOf<float>('f'),    typeOf<double>('d'),
    {'B', readBool, write<bool>},
};

const NumberType* numberType(char code) {
  const auto* const found = std::ranges::find(kNumberTypes, code, &NumberType::code);
  return found == std::end(kNumberTypes) ? nullptr : found;
}

}  // namespace

bool isNumberType(char type) {
  return numberType(type) != nullptr;
}

QVariant narrowNumber(char type, const QVariant& number) {
  uint64_t variable = 0;
  writeRaw(type, &variable, number);
  return readRaw(type, &variable);
}

QVariant readRaw(char type, const void* place) {
  if (const NumberType* const number = numberType(type)) return number->read(place);
  if (type != '@') return {};
  StoredObjects& stored = *base::shared<StoredObjects>();
  const qlonglong number = read<int64_t>(place).toLongLong();
  const std::lock_guard lock(stored.mutex);
  return number > 0 ? stored.values.value(number - 1) : QVariant();
}

void writeRaw(char type, void* place, const QVariant& value) {
  if (const NumberType* const number = numberType(type)) return number->write(place, value);
  if (type != '@') return;
  StoredObjects& stored = *base::shared<StoredObjects>();
  const std::lock_guard lock(stored.mutex);
  if (value.isValid()) stored.values.append(value);
  write<int64_t>(place, value.isValid() ? stored.values.size() : 0);
}

}  // namespace patch
