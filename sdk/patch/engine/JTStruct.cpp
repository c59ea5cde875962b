#include "sdk/patch/engine/JTStruct.h"

#include "sdk/patch/engine/JTCPoint.h"
#include "sdk/patch/engine/RawValues.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

constexpr size_t kFieldSize = 8;
constexpr uint64_t kMaxDeclaredSize = 1 << 20;

/// A structure of equal 8-byte fields that crosses as a dictionary.
struct DictionaryForm {
  const char* prefix;
  QStringList keys;
  char fieldType = 'd';
  /// As what a script's number is read: 'i' drops fractions.
  char readAs = 'i';
};

const DictionaryForm* dictionaryForm(const QByteArray& type) {
  static const DictionaryForm forms[] = {
      {"{CGRect=", {"x", "y", "width", "height"}},
      {"{CGPoint=", {"x", "y"}},
      {"{CGSize=", {"width", "height"}},
      {"{NSRange=", {"location", "length"}, 'Q'},
      {"{CGVector=", {"dx", "dy"}},
      {"{UIEdgeInsets=", {"top", "left", "bottom", "right"}, 'd', 'd'},
      {"{CGAffineTransform=", {"a", "b", "c", "d", "tx", "ty"}, 'd', 'd'},
  };
  for (const DictionaryForm& form : forms) {
    if (type.startsWith(form.prefix)) return &form;
  }
  return nullptr;
}

/// FNV-1a: scripts that declare a structure by its hash pair need the same one in every version.
uint64_t nameHash(const QByteArray& name) {
  uint64_t hash = 0xcbf29ce484222325;
  for (const char letter : name) hash = (hash ^ static_cast<uint8_t>(letter)) * 0x100000001b3;
  return hash;
}

ScriptValue readJTStructInfo(const QByteArray& type) {
  const qsizetype nameEnd = type.indexOf('=');
  const QByteArray name = nameEnd < 0 ? type : type.mid(1, nameEnd - 1);
  const uint64_t hash = nameHash(name);
  const ScriptValue pair =
      ScriptValue::array({ScriptValue::number(static_cast<double>(hash % 9991)),
                          ScriptValue::number(static_cast<double>(hash % 9997))});
  const ScriptValue read = ScriptContext::shared().global()["_JS_readJTStructInfo"];
  return read.call({ScriptValue::string(name), pair}).value_or(ScriptValue());
}

QByteArray resized(const QByteArray& bytes, size_t size) {
  return bytes.leftJustified(static_cast<qsizetype>(size), '\0', true);
}

}  // namespace

void JTStruct::open() {
  ClassBuilder<JTStruct>("JTStruct")
      .method("readParamByPlace:withParamName:", &JTStruct::readParamByPlace)
      .method("writeParamByPlace:withParamName:withValue:", &JTStruct::writeParamByPlace);
}

JTStruct::JTStruct(const QByteArray& type, const QByteArray& bytes) {
  const ScriptValue info = readJTStructInfo(type);
  typeKey_ = info["structTypeKey"].toString();
  const ScriptValue fields = info["structParamInfo"];
  for (const QString& name : fields.keys())
    fieldTypes_.insert(name, fields[name]["paramType"].toString().toLatin1());
  const size_t declared = std::min(integerBits(info["structSize"].toNumber()), kMaxDeclaredSize);
  const QByteArray whole = resized(bytes, std::max(declared, sizeOf(type)));
  memory_.assign(whole.begin(), whole.end());
}

char* JTStruct::fieldAt(uint64_t place, const QString& name) {
  const size_t size = sizeOf(fieldTypes_.value(name).left(1));
  const uint64_t offset = place - address();
  const bool fits = size > 0 && offset < memory_.size() && size <= memory_.size() - offset;
  return fits ? memory_.data() + offset : nullptr;
}

QVariant JTStruct::readParamByPlace(uint64_t place, const QString& name) {
  char* const field = fieldAt(place, name);
  if (!field) return {};
  const QByteArray type = fieldTypes_.value(name);
  return type[0] == '*' ? wrap(JTCPoint::make(field, type)) : readRaw(type[0], field);
}

void JTStruct::writeParamByPlace(uint64_t place, const QString& name, const QVariant& value) {
  char* const field = fieldAt(place, name);
  if (!field) return;
  const char type = fieldTypes_.value(name).at(0);
  if (type != '*') return writeRaw(type, field, value);
  const void* const pointer = JTCPoint::addressIn(value);
  std::memcpy(field, &pointer, sizeof(pointer));
}

QVariant structureValue(const QByteArray& type, const QByteArray& bytes) {
  const DictionaryForm* const form = dictionaryForm(type);
  if (!form) return wrap(std::make_shared<JTStruct>(type, bytes));
  const QByteArray whole = resized(bytes, form->keys.size() * kFieldSize);
  QVariantMap map;
  for (qsizetype index = 0; index < form->keys.size(); ++index)
    map.insert(form->keys[index], readRaw(form->fieldType, whole.data() + index * kFieldSize));
  return map;
}

QByteArray structureBytes(const QByteArray& type, const QVariant& value) {
  QByteArray bytes;
  if (const DictionaryForm* const form = dictionaryForm(type)) {
    const QVariantMap map = value.toMap();
    for (const QString& key : form->keys) {
      char field[kFieldSize];
      writeRaw(form->fieldType, field, narrowNumber(form->readAs, map.value(key)));
      bytes.append(field, kFieldSize);
    }
  } else if (const auto structure = unwrap<JTStruct>(value)) {
    bytes = structure->bytes();
  }
  return resized(bytes, sizeOf(type));
}

}  // namespace patch
