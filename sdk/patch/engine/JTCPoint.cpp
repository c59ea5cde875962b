#include "sdk/patch/engine/JTCPoint.h"

#include "sdk/patch/engine/RawValues.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

/// Longer names first. The brackets keep a code from becoming part of a later name.
constexpr std::pair<const char*, const char*> kTypeNames[] = {
    {"unsignedlonglong", "[Q]"},
    {"longlong", "[q]"},
    {"unsignedlong", "[L]"},
    {"long", "[l]"},
    {"unsignedchar", "[C]"},
    {"char", "[c]"},
    {"unsignedshort", "[S]"},
    {"short", "[s]"},
    {"unsignedint", "[I]"},
    {"int", "[i]"},
    {"float", "[f]"},
    {"double", "[d]"},
    {"bool", "[B]"},
    {"id", "[@]"},
    {"*", "^"},
};

}  // namespace

void JTCPoint::open() {
  using Self = JTCPoint&;
  ClassBuilder<JTCPoint>("JTCPoint")
      .classMethod("jtCPointWithPointType:",
                   [](const QString& type) { return make(nullptr, type); })
      .classMethod("jtCPointWithCPoint:pointType:", &make)
      .classMethod("jtcPointFromJTCPoint:",
                   [](Self other) { return std::make_shared<JTCPoint>(other); })
      .classMethod("translatePointTypeFromCommonType:", &translatePointTypeFromCommonType)
      .method("initWithCPoint:pointType:",
              [](Self, void* address, const QString& type) { return make(address, type); })
      .method("isNull", [](Self self) { return self.cPoint_ == nullptr; })
      .method("contentAtPlace:", &JTCPoint::contentAtPlace)
      .method("setContent:atPlace:", &JTCPoint::setContent)
      .method("content", [](Self self) { return self.contentAtPlace(0); })
      .method("setContent:", [](Self self, const QVariant& value) { self.setContent(value, 0); })
      .method("toAddPlace:", &JTCPoint::toAddPlace)
      .method("copyContentFromJTCPoint:", &JTCPoint::copyContentFromJTCPoint)
      .method("copyJTCPoint:", [](Self self, void* address) { self.cPoint_ = address; })
      .method("cPoint", [](Self self) { return self.cPoint_; })
      .method("setCPoint:", [](Self self, void* address) { self.cPoint_ = address; })
      .method("pointType", [](Self self) { return self.pointType_; })
      .method("setPointType:", [](Self self, const QString& type) { self.pointType_ = type; });
}

std::shared_ptr<JTCPoint> JTCPoint::make(void* cPoint, const QString& pointType) {
  auto pointer = std::make_shared<JTCPoint>();
  pointer->cPoint_ = cPoint;
  pointer->pointType_ = pointType;
  return pointer;
}

void* JTCPoint::addressIn(const QVariant& value) {
  const auto pointer = unwrap<JTCPoint>(value);
  return pointer ? pointer->cPoint_ : nullptr;
}

QString JTCPoint::translatePointTypeFromCommonType(const QString& name) {
  QString type = name.toLower().remove(' ');
  for (const auto& [word, code] : kTypeNames) type.replace(word, code);
  type.remove('[').remove(']');
  std::reverse(type.begin(), type.end());
  return type;
}

char JTCPoint::elementType() const {
  return pointType_.size() < 2 ? '\0' : pointType_[1].toLatin1();
}

size_t JTCPoint::elementSize() const {
  if (holdsPointers() || elementType() == '@') return sizeof(void*);
  return isNumberType(elementType()) ? sizeOf(QByteArray(1, elementType())) : 0;
}

void* JTCPoint::addressOf(int64_t place) const {
  if (!cPoint_ || elementSize() == 0) return cPoint_;
  const uintptr_t unit = isNumberType(elementType()) ? elementSize() : 1;
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(cPoint_) +
                                 static_cast<uintptr_t>(place) * unit);
}

QVariant JTCPoint::contentAtPlace(int64_t place) const {
  if (!cPoint_) return {};
  if (!holdsPointers()) return readRaw(elementType(), addressOf(place));
  void* stored = nullptr;
  std::memcpy(&stored, addressOf(place), sizeof(stored));
  return wrap(make(stored, pointType_.mid(1)));
}

void JTCPoint::setContent(const QVariant& value, int64_t place) {
  if (!cPoint_) return;
  if (!holdsPointers()) return writeRaw(elementType(), addressOf(place), value);
  if (const auto pointer = unwrap<JTCPoint>(value))
    std::memcpy(addressOf(place), &pointer->cPoint_, sizeof(void*));
}

void JTCPoint::copyContentFromJTCPoint(const JTCPoint& other) {
  if (!cPoint_ || !other.cPoint_) return;
  if (elementType() == 'B') return writeRaw('B', cPoint_, readRaw('B', other.cPoint_));
  std::memmove(cPoint_, other.cPoint_, elementSize());
}

}  // namespace patch
