#include "sdk/patch/engine/Fixora.h"

#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/patch/engine/JTOCEngine.h"
#include "sdk/patch/engine/Reports.h"

using patch::ExceptionType;
using patch::JTOCEngine;

void FixoraDelegate::deDaduvLog(const QString& line) {
  patch::logToConsole(line);
}

void FixoraDelegate::FixoraException(const QString& message, int64_t exceptionType) {
  const bool isNotStarted = ExceptionType{exceptionType} == ExceptionType::notStarted;
  patch::logToConsole(isNotStarted ? "Fixora haven't stated" : message);
}

void FixoraDelegate::deDaduvError(const QString& error) {
  patch::logToConsole(error);
}

const std::shared_ptr<Fixora>& Fixora::shareInstance() {
  return base::shared<Fixora>();
}

Fixora::Fixora() {
  patch::hooks() = {
      .log = [this](const QString& line) { delegate()->deDaduvLog(line); },
      .exception =
          [this](const QString& message, ExceptionType type) {
            delegate()->FixoraException(message, static_cast<int64_t>(type));
          },
      .error = [this](const QString& error) { delegate()->deDaduvError(error); },
      .overrideRuns =
          [this](const QVariant& receiver, const QString& selector) {
            delegate()->tzOverideFunAreRuning(receiver, selector);
          },
  };
}

void Fixora::setDelegate(std::weak_ptr<FixoraDelegate> delegate) {
  const std::lock_guard lock(mutex_);
  delegate_ = std::move(delegate);
}

std::shared_ptr<FixoraDelegate> Fixora::delegate() const {
  const std::lock_guard lock(mutex_);
  const auto delegate = delegate_.lock();
  return delegate ? delegate : std::make_shared<FixoraDelegate>();
}

void Fixora::startJTEngine() {
  if (haveStated_) return;
  JTOCEngine::startEngine();
  haveStated_ = true;
}

bool Fixora::checkShouldStart() const {
  if (haveStated_) return false;
  patch::report(ExceptionType::notStarted, "You should start Fixora before use it.");
  return true;
}

void Fixora::addDEDaduvWithJScript(const QString& script, bool nowAdd) {
  if (checkShouldStart()) return;
  const auto evaluate = [script] { JTOCEngine::evaluateScript(script); };
  nowAdd ? evaluate() : platform::Queue::global().async(evaluate);
}

void Fixora::resetAllPatch(bool isOCReset, bool now) {
  if (!checkShouldStart() && !isOCReset) addDEDaduvWithJScript("resetAllPatch()", now);
}
