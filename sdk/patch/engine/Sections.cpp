#include "sdk/patch/engine/Sections.h"

#include "sdk/patch/engine/JTBlock.h"
#include "sdk/patch/engine/NativeCall.h"

namespace patch {
namespace {

const QString kFirst = QStringLiteral("__OC_SectionFun_");
const QString kNext = QStringLiteral("__OC_SectionNext_");
constexpr int kMaxSteps = 50'000;

/// nullopt when the value describes no call.
std::optional<ScriptValue> makeDescribedCall(const ScriptValue& description) {
  const QVariant boxed = description["__OC_SectionOCCall_"].unbox();
  if (const auto* const call = held<NativeCall>(boxed)) return callSelector(*call);
  const ScriptValue block = description["__OC_SectionOCRunBlock"];
  if (!block.exists()) return std::nullopt;
  if (description["blockFrom"].toString() == "js")
    return checkAndRunSection(block.call().value_or(ScriptValue()));
  return JTRunOCBlock(block["ocBlock"].unbox(), block["args"]);
}

class SectionRun {
 public:
  SectionRun(ScriptValue section, QString first)
      : section_(std::move(section)), next_(std::move(first)) {}

  ScriptValue toEnd() {
    for (int step = 0; !next_.isEmpty() && section_[next_].exists(); ++step) {
      if (step == kMaxSteps) throw Exception{"Timeout", "the section does not end"};
      runStep(section_[next_]);
    }
    return result_;
  }

 private:
  void runStep(const ScriptValue& step) {
    next_ = step["defaultNext"][kNext].toString();
    const ScriptValue answer = step.call().value_or(ScriptValue());
    follow(answer);
    const auto callResult = makeDescribedCall(answer);
    if (!callResult) return;
    result_ = *callResult;
    for (const ScriptValue& complete : answer["completeFuns"].elements()) {
      if (follow(complete.call({result_}).value_or(ScriptValue()))) break;
    }
  }

  /// Takes the answer as the result so far; true when it says how to go on.
  bool follow(const ScriptValue& answer) {
    const bool isOver = answer["__OC_SectionOver"].exists();
    result_ = isOver ? answer["ret"] : answer;
    if (!isOver && !answer[kNext].exists()) return false;
    next_ = isOver ? QString() : answer[kNext].toString();
    return true;
  }

  const ScriptValue section_;
  QString next_;
  ScriptValue result_;
};

}  // namespace

bool isSection(const ScriptValue& value) {
  return value[kFirst].exists();
}

ScriptValue checkAndRunSection(const ScriptValue& value) {
  return isSection(value) ? SectionRun(value, value[kFirst].toString()).toEnd() : value;
}

}  // namespace patch
