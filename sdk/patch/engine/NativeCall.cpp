#include "sdk/patch/engine/NativeCall.h"

#include "sdk/patch/engine/Conversion.h"
#include "sdk/patch/engine/Overrides.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

ScriptValue refuse(ExceptionType type, const QString& message) {
  report(type, message);
  return formatOCToJS({});
}

MethodPtr findMethod(const NativeCall& call, const QVariant& receiver, const QString& selector) {
  const Runtime& runtime = Runtime::shared();
  const Class* start = &runtime.classOf(receiver);
  if (call.isSuper || selector.startsWith(kOriginalPrefix)) {
    const Class* const running = runtime.find(call.runningClass);
    if (start->inherits(running)) start = running;
  }
  if (call.isSuper) start = start->superclass();
  const MethodKind kind = held<Class*>(receiver) ? MethodKind::ofClass : MethodKind::instance;
  return start ? start->find(kind, selector) : nullptr;
}

ScriptValue invoke(const Method& method, const QVariant& receiver, const QVariantList& arguments) {
  const Signature& signature = method.signature;
  const QVariant slot = method.call(receiver, toSlots(signature.parameters, arguments));
  const auto result = fromSlot(signature.result, slot);
  if (!result) return {};
  return signature.result[0] == '{' ? unboxOCObjectToJS(*result) : formatOCToJS(*result);
}

}  // namespace

ScriptValue callSelector(const NativeCall& call) {
  QVariant receiver = call.receiver;
  if (!receiver.isValid()) {
    if (call.className.isEmpty())
      return refuse(ExceptionType::nilReceiver, "nil can't call " + call.methodName);
    Class* const cls = Runtime::shared().find(call.className);
    if (!cls)
      return refuse(ExceptionType::unknownClass, "class<" + call.className + "> is not exist");
    receiver = QVariant::fromValue(cls);
  }
  if (call.methodName == "toJS") return unboxOCObjectToJS(receiver);
  if (call.methodName == "isSameObj")
    return ScriptValue::number(receiver == call.arguments.value(0));

  const QString selector = JTNameRule(call.methodName, call.arguments.size());
  if (const MethodPtr method = findMethod(call, receiver, selector))
    return invoke(*method, receiver, call.arguments);
  return refuse(
      ExceptionType::unknownSelector,
      QString("unrecognized selector %1 for %2 %3")
          .arg(selector, held<Class*>(receiver) ? "class" : "instance", describe(receiver)));
}

QString JTNameRule(const QString& name, qsizetype parameterCount) {
  if (name.contains(':')) return QString(name).remove(' ');
  QString selector;
  bool followsColon = false;
  for (const QChar letter : name) {
    if (letter == '_' && followsColon)
      selector.back() = '_';
    else if (letter != ' ')
      selector += letter == '_' ? QChar(':') : letter;
    followsColon = letter == '_' && !followsColon;
  }
  return parameterCount > 0 || selector.contains(':') ? selector + ':' : selector;
}

}  // namespace patch
