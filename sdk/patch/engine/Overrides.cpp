#include "sdk/patch/engine/Overrides.h"

#include <QScopedValueRollback>

#include "base/Process.h"
#include "sdk/patch/engine/Conversion.h"
#include "sdk/patch/engine/NativeCall.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/engine/Sections.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

struct OverrideTable {
  std::map<std::tuple<const Class*, MethodKind, QString>, ScriptValue> functions;
};

struct Declaration {
  QString className;
  QString superclassName;
  QStringList protocols;
};

Declaration parseDeclaration(const QString& text) {
  const QString names = text.section('<', 0, 0);
  const QString superclass = names.section(':', 1);
  return {names.section(':', 0, 0), superclass.isEmpty() ? kRootClass : superclass,
          text.section('<', 1).section('>', 0, 0).split(',', Qt::SkipEmptyParts)};
}

/// One running call of a script method, on this thread's stack.
struct RunningCall {
  const QVariant& receiver;
  const QString& selector;
  RunningCall* outer;
  /// Set once the script has called the original.
  std::optional<QVariant> originalResult;
};
thread_local RunningCall* innermostCall = nullptr;

/// What runs in place of a replaced or added method.
struct ScriptMethod {
  QString selector;
  Signature signature;
  ScriptValue function;
  /// Null for an added method.
  MethodPtr original;

  /// For other scripts.
  QVariant call(const QVariant& receiver, const QVariantList& arguments) const {
    if (const auto result = run(receiver, arguments)) return *result;
    return original ? original->call(receiver, arguments) : QVariant();
  }

  /// Nullopt when the script has thrown or not run, and has not called the original either.
  std::optional<QVariant> run(const QVariant& receiver, const QVariantList& arguments) const {
    hooks().overrideRuns(receiver, selector);
    RunningCall call{receiver, selector, innermostCall};
    const QScopedValueRollback rollback(innermostCall, &call);
    std::optional<QVariant> result;
    guarded([&] {
      std::optional<ScriptValue> section;
      // All that needs the lock: the thread that takes it next may wait for this one.
      const auto run = [&] {
        const auto answer = function.call(scriptArguments(receiver, arguments));
        if (answer && isSection(*answer))
          section = answer;
        else if (answer)
          result = resultSlot(*answer);
      };
      if (!ScriptContext::shared().enter(run))
        report(ExceptionType::uncaught, selector + " runs unpatched: another script is running");
      if (section) result = resultSlot(checkAndRunSection(*section));
    });
    // The app relies on the method having run, and only once.
    return result ? result : call.originalResult;
  }

  ScriptValues scriptArguments(const QVariant& receiver, const QVariantList& arguments) const {
    ScriptValues list{formatOCToJS(receiver)};
    for (qsizetype index = 0; index < signature.parameters.size(); ++index) {
      const QByteArray& type = signature.parameters[index];
      if (const auto value = fromSlot(type, arguments.value(index)))
        list.push_back(formatOCToJS(*value));
      else
        hooks().error("error type " + type);
    }
    return list;
  }

  QVariant resultSlot(const ScriptValue& result) const {
    if (signature.result == "v") return {};
    if (signature.result == "B") return result.toBool();
    if (signature.result == "d") return result.toNumber();
    return toSlot(signature.result, formatJSToOC(result));
  }
};

/// The native method under its ORIG name; it tells the running script methods that it has run.
Method asOriginal(const MethodPtr& native, const QString& selector) {
  return {native->signature,
          [native, selector](const QVariant& receiver, const QVariantList& values) {
            const QVariant result = native->call(receiver, values);
            for (RunningCall* call = innermostCall; call; call = call->outer) {
              if (call->selector == selector && call->receiver == receiver)
                call->originalResult = result;
            }
            return result;
          }};
}

void overrideMethod(Class& cls, MethodKind kind, const QString& selector,
                    const ScriptValue& function, const Signature& signature) {
  const QString originalName = kOriginalPrefix + selector;
  const MethodPtr previous = cls.find(kind, selector);
  const bool replacesNative = previous && !previous->runScript;
  if (replacesNative) cls.replace(kind, originalName, asOriginal(previous, selector));
  const MethodPtr original = cls.find(kind, originalName);
  function["runFunObj"].set("existORIG", ScriptValue::boolean(original != nullptr));
  const ScriptMethod method{selector, signature, function, original};
  cls.replace(kind, selector,
              {.signature = signature,
               .call = std::bind_front(&ScriptMethod::call, method),
               .runScript = std::bind_front(&ScriptMethod::run, method)});
  if (replacesNative && previous->isPatched) *previous->isPatched = true;
  base::shared<OverrideTable>()->functions[{&cls, kind, selector}] = function;
}

/// Of a method that the class does not have: a protocol's, else the script's, else all objects.
Signature newSignature(const Declaration& declaration, MethodKind kind, const QString& selector,
                       const ScriptValue& function, int parameterCount) {
  QByteArray text;
  for (const QString& protocol : declaration.protocols) {
    if (text.isEmpty()) text = Runtime::shared().methodTypesInProtocol(protocol, selector, kind);
  }
  if (text.isEmpty()) text = function["runFunObj"]["jsmethodSignature"].toString().toUtf8();
  if (text.isEmpty()) text = "@@:" + QByteArray(parameterCount, '@');
  if (const auto signature = Signature::parse(text)) return *signature;
  throw Exception{"InvalidArgument", "malformed type encoding " + text};
}

void defineMethods(Class& cls, MethodKind kind, const Declaration& declaration,
                   const ScriptValue& table) {
  for (const QString& name : table.keys()) {
    const int parameterCount = formatJSToOC(table[name]["0"]).toInt();
    const ScriptValue function = table[name]["1"];
    const QString selector = JTNameRule(name, parameterCount);
    const MethodPtr existing = cls.find(kind, selector);
    overrideMethod(cls, kind, selector, function,
                   existing ? existing->signature
                            : newSignature(declaration, kind, selector, function, parameterCount));
  }
}

}  // namespace

QString defineClass(const QString& text, const ScriptValue& instanceMethods,
                    const ScriptValue& classMethods) {
  const Declaration declaration = parseDeclaration(text);
  Runtime& runtime = Runtime::shared();
  Class& cls = runtime.add(declaration.className, runtime.find(declaration.superclassName));
  defineMethods(cls, MethodKind::instance, declaration, instanceMethods);
  defineMethods(cls, MethodKind::ofClass, declaration, classMethods);
  return cls.name();
}

ScriptValues allPatchFunctions() {
  ScriptValues list;
  for (const auto& [key, function] : base::shared<OverrideTable>()->functions)
    list.push_back(function);
  return list;
}

}  // namespace patch
