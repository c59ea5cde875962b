#include "sdk/patch/engine/JTOCEngine.h"

#include <QFile>

#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "sdk/patch/engine/Conversion.h"
#include "sdk/patch/engine/JTBlock.h"
#include "sdk/patch/engine/JTCFunSet.h"
#include "sdk/patch/engine/JTCPoint.h"
#include "sdk/patch/engine/JTMemoryHelper.h"
#include "sdk/patch/engine/JTStruct.h"
#include "sdk/patch/engine/NativeCall.h"
#include "sdk/patch/engine/Overrides.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/engine/Sections.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

using Value = const ScriptValue&;
constexpr int kOldestSystem = 7;
constexpr qlonglong kNotFound = INT64_MAX;

bool refusesSystem() {
  const QString version = platform::DeviceFacts::current().systemVersion;
  if (version.section('.', 0, 0).toInt() >= kOldestSystem) return false;
  report(ExceptionType::oldSystem, "Fixora should run on system >= 7.0");
  return true;
}

/// Makes a global of a function of script values; missing arguments are undefined.
template <class Result, class... Parameters>
void define(const char* name, Result (*function)(Parameters...)) {
  const auto call = [function](ScriptValues arguments) -> ScriptValue {
    arguments.resize(sizeof...(Parameters));
    return [&]<size_t... index>(std::index_sequence<index...>)->ScriptValue {
      if constexpr (std::is_void_v<Result>) {
        function(arguments[index]...);
        return {};
      } else {
        return function(arguments[index]...);
      }
    }
    (std::index_sequence_for<Parameters...>());
  };
  ScriptContext::shared().global().set(name, ScriptValue::function(call));
}

NativeCall instanceCall(Value receiver, Value name, Value arguments, Value isSuper, Value running) {
  return {formatJSToOC(receiver), {},
          name.toString(),        formatJSToOC(arguments).toList(),
          isSuper.toBool(),       running.toString()};
}

NativeCall classCall(Value className, Value name, Value arguments, Value isSuper, Value running) {
  NativeCall call = instanceCall({}, name, arguments, isSuper, running);
  call.className = className.toString();
  return call;
}

template <auto describeCall>
ScriptValue callNow(Value target, Value name, Value arguments, Value isSuper, Value running) {
  return callSelector(describeCall(target, name, arguments, isSuper, running));
}

template <auto describeCall>
ScriptValue callLater(Value target, Value name, Value arguments, Value isSuper, Value running) {
  return ScriptValue::opaque(
      QVariant::fromValue(describeCall(target, name, arguments, isSuper, running)));
}

ScriptValue methodSignature(Value selector, Value className, Value isClassMethod) {
  const Class* const cls = Runtime::shared().find(className.toString());
  const MethodKind kind = isClassMethod.toBool() ? MethodKind::ofClass : MethodKind::instance;
  const MethodPtr method = cls ? cls->find(kind, selector.toString()) : nullptr;
  return method ? ScriptValue::string(method->signature.text()) : ScriptValue();
}

ScriptValue scriptBehindBlock(Value box) {
  const auto block = unwrap<Block>(box.unbox());
  return block && block->script.isValid() ? block->script.value<ScriptValue>() : box;
}

ScriptValue log(const ScriptValues& arguments) {
  QString line = "DEDaduv.log: ";
  for (Value argument : arguments) line += describe(formatJSToOC(argument));
  hooks().log(line);
  return {};
}

void defineCalls() {
  define("_OC_callI", callNow<instanceCall>);
  define("_OC_callC", callNow<classCall>);
  define("_OC_Section_CallI", callLater<instanceCall>);
  define("_OC_Section_CallC", callLater<classCall>);
  define("_OC_runSectionInJSBlock", checkAndRunSection);
  define("_OC_getJSRunBlockWithOCBlock", scriptBehindBlock);
  define(
      "_OC_runBlock", +[](Value box, Value values) { return JTRunOCBlock(box.unbox(), values); });
}

void defineClasses() {
  define(
      "_OC_allPatchFun", +[] { return ScriptValue::array(allPatchFunctions()); });
  define("_OC_getMethodSignature", methodSignature);
  define(
      "_OC_JTNameRule", +[](Value name, Value count) {
        return ScriptValue::string(JTNameRule(name.toString(), formatJSToOC(count).toInt()));
      });
  define(
      "_OC_defineClass", +[](Value declaration, Value ofInstance, Value ofClass) {
        const QString name = defineClass(declaration.toString(), ofInstance, ofClass);
        return ScriptValue::object({{"cls", ScriptValue::string(name)}});
      });
}

void defineValues() {
  const ScriptValue global = ScriptContext::shared().global();
  global.set("_OC_null", formatOCToJS(QVariant::fromValue(nullptr)));
  global.set("_OC_NSNotFound", formatOCToJS(kNotFound));
  define(
      "_OC_isNSNotFound",
      +[](Value number) { return ScriptValue::boolean(formatJSToOC(number) == kNotFound); });
  define("_OC_clearJSMemory", JTMemoryHelper::wantToClearMemory);
}

void defineReports() {
  ScriptContext::shared().global().set("_OC_log", ScriptValue::function(log));
  define(
      "_OC_throw_JTException", +[](Value message, Value type) {
        report(static_cast<ExceptionType>(formatJSToOC(type).toLongLong()), message.toString());
      });
  define(
      "_OC_catch", +[](Value message, Value stack) {
        report(ExceptionType::topLevel, QString("js exception, \nmsg: %1, \nstack: \n %2")
                                            .arg(message.toString(), stack.toString()));
      });
}

}  // namespace

void JTOCEngine::startEngine() {
  if (refusesSystem() || std::exchange(base::shared<JTOCEngine>()->isStarted_, true)) return;
  JTCFunSet::open();
  JTCPoint::open();
  JTStruct::open();
  defineCalls();
  defineClasses();
  defineValues();
  defineReports();
  QFile prelude(":/patch/JTJSEngine.js");
  if (prelude.open(QFile::ReadOnly))
    evaluate(QString::fromUtf8(prelude.readAll()));
  else
    report(ExceptionType::noPrelude, "can't find JTJSEngine.js");
}

ScriptValue JTOCEngine::evaluateScript(const QString& script) {
  if (refusesSystem()) return {};
  if (script.isNull()) {
    report(ExceptionType::noScript, "script is nil");
    return {};
  }
  return evaluate("try{\n" + scriptChange(script) + "\n}catch(e){_OC_catch(e.message, e.stack)}");
}

ScriptValue JTOCEngine::evaluate(const QString& text) {
  const QString name = QString("source%1.js").arg(base::shared<JTOCEngine>()->sourceCount_++);
  ScriptValue result;
  guarded([&] { result = ScriptContext::shared().evaluate(text, name); });
  return result;
}

QString JTOCEngine::scriptChange(const QString& script) {
  const auto isSpace = [](QChar letter) { return letter.isSpace(); };
  const auto isWord = [](QChar letter) { return letter.isLetterOrNumber() || letter == '_'; };
  const auto end = script.end();
  QString changed;
  changed.reserve(script.size() + script.size() / 4);
  for (auto next = script.begin(); next != end;) {
    changed += *next;
    if (*next++ != '.') continue;
    const auto name = std::find_if_not(next, end, isSpace);
    const auto nameEnd = std::find_if_not(name, end, isWord);
    const auto parenthesis = std::find_if_not(nameEnd, end, isSpace);
    if (name == nameEnd || parenthesis == end || *parenthesis != '(') continue;
    changed.append("__c(\"").append(QStringView(name, nameEnd)).append("\")");
    next = parenthesis;
  }
  return changed;
}

}  // namespace patch
