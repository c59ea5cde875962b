#include "sdk/patch/runtime/Stubs.h"

#include <QScopedValueRollback>

namespace patch {
namespace {

thread_local const Site* bypassed = nullptr;

}  // namespace

std::optional<QVariant> Site::forward(const QVariant& receiver,
                                      const QVariantList& arguments) const {
  if (!receiver.isValid()) return std::nullopt;
  const MethodKind kind = held<Class*>(receiver) ? MethodKind::ofClass : MethodKind::instance;
  const MethodPtr method = Runtime::shared().classOf(receiver).find(kind, selector.load());
  return method && method->runScript ? method->runScript(receiver, arguments) : std::nullopt;
}

QVariant Site::bypass(const std::function<QVariant()>& call) const {
  const QScopedValueRollback rollback(bypassed, this);
  return call();
}

bool Site::takeBypass() const {
  if (bypassed != this) return false;
  bypassed = nullptr;
  return true;
}

}  // namespace patch
