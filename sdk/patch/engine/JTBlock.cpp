#include "sdk/patch/engine/JTBlock.h"

#include "platform/foundation/queues/Queue.h"
#include "sdk/patch/engine/Conversion.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/engine/Sections.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

constexpr qsizetype kMaxParameters = 4;
/// Tells the prelude that the caller runs a returned section.
constexpr auto kCallMarker = "__jsBlock_OCCallJSBlock__";

QByteArray encodingOf(const QString& typeName) {
  if (typeName.contains('*') || typeName == "id") return "@";
  return QStringList{"float", "double", "CGFloat"}.contains(typeName) ? "d" : "q";
}

/// When another script keeps the lock, the callback answers nothing and runs later on its queue.
QVariant callScript(const ScriptValue& function, const Signature& signature,
                    const QVariantList& values) {
  QVariant result;
  guarded([&] {
    std::optional<ScriptValue> section;
    // All that needs the lock: the thread that takes it next may wait for this one.
    const auto run = [&] {
      ScriptValues arguments;
      for (const QVariant& value : toSlots(signature.parameters, values))
        arguments.push_back(formatOCToJS(value));
      arguments.push_back(ScriptValue::string(kCallMarker));
      const auto answer = function.call(arguments);
      if (answer && isSection(*answer))
        section = answer;
      else if (answer)
        result = formatJSToOC(*answer);
    };
    if (!ScriptContext::shared().enter(run)) {
      report(ExceptionType::uncaught, "a callback comes late: another script is running");
      platform::Queue::current().async([=] { callScript(function, signature, values); });
    }
    if (section) result = formatJSToOC(checkAndRunSection(*section));
  });
  return toSlot(signature.result, result);
}

}  // namespace

QVariant genCallbackBlock(const ScriptValue& function) {
  if (const ScriptValue box = function["__boxingBlock"]; box.exists()) return box.unbox();
  const QString resultType = function["retType"].toString().trimmed();
  Signature signature{encodingOf(resultType.isEmpty() ? "id" : resultType)};
  for (const QString& name : function["argTypes"].toString().split(',', Qt::SkipEmptyParts))
    signature.parameters.append(encodingOf(name.trimmed()));
  if (signature.parameters.size() > kMaxParameters) return {};
  return wrap(std::make_shared<Block>(Block{
      signature, std::bind_front(callScript, function, signature), QVariant::fromValue(function)}));
}

ScriptValue JTRunOCBlock(const QVariant& value, const ScriptValue& arguments) {
  const auto block = unwrap<Block>(value);
  if (!block) return formatOCToJS({});
  const Signature& signature = block->signature;
  const QVariant result =
      block->call(toSlots(signature.parameters, formatJSToOC(arguments).toList()));
  return formatOCToJS(fromSlot(signature.result, result).value_or(QVariant()));
}

}  // namespace patch
