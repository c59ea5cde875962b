#pragma once

#include <QStringList>
#include <QVariant>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

struct OpaqueJSValue;

namespace patch {

class ScriptContext;
class ScriptValue;
using ScriptValues = std::vector<ScriptValue>;

/// A value of the script context, kept from the collector while a copy lives. Every operation takes
/// the script lock. Any thread.
class ScriptValue {
 public:
  enum class Kind { none, boolean, number, string, array, function, opaque, object };
  using NativeFunction = std::function<ScriptValue(const ScriptValues& arguments)>;

  /// Undefined.
  ScriptValue() = default;
  static ScriptValue boolean(bool value);
  static ScriptValue number(double value);
  static ScriptValue string(const QString& text);
  static ScriptValue array(const ScriptValues& elements);
  static ScriptValue object(std::initializer_list<std::pair<QString, ScriptValue>> members = {});
  /// A box that scripts can only pass on.
  static ScriptValue opaque(QVariant value);
  static ScriptValue function(NativeFunction function);

  /// Undefined and null are both none.
  Kind kind() const;
  bool exists() const { return kind() != Kind::none; }
  bool toBool() const;
  double toNumber() const;
  /// Null for none.
  QString toString() const;
  /// Invalid for anything but a box.
  QVariant unbox() const;

  /// Undefined when it is missing, or this is no object.
  ScriptValue operator[](const QString& name) const;
  void set(const QString& name, const ScriptValue& value) const;
  QStringList keys() const;
  ScriptValues elements() const;

  /// nullopt when the function has thrown, which is reported. An exception of native code that the
  /// function has called is thrown on.
  std::optional<ScriptValue> call(const ScriptValues& arguments = {}) const;

 private:
  friend class ScriptContext;
  struct Root;
  struct Scope;
  ScriptValue(ScriptContext& context, const OpaqueJSValue* value);

  std::shared_ptr<const Root> root_;
};

}  // namespace patch
