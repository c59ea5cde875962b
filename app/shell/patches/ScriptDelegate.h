#pragma once

#include "sdk/patch/runtime/Bridge.h"

namespace shell {

/// An instance of a script's class that stands in for a delegate of the app. A C++ class for each
/// protocol derives from this and from the protocol, and passes each call on by its selector. The
/// instance keeps it, and the app refers to it weakly, as to any delegate. Main thread.
class ScriptDelegate {
 public:
  /// Null for nil.
  template <std::derived_from<ScriptDelegate> StandIn>
  static std::shared_ptr<StandIn> of(const QVariant& instance) {
    const auto* const object = patch::held<patch::Object>(instance);
    if (!object) return nullptr;
    patch::Runtime& runtime = patch::Runtime::shared();
    const QString key = typeid(StandIn).name();
    auto standIn = runtime.property(*object, key).value<std::shared_ptr<void>>();
    if (!standIn) {
      const auto made = std::make_shared<StandIn>();
      made->pointer_ = object->pointer;
      made->class_ = object->cls;
      standIn = made;
      runtime.setProperty(*object, key, QVariant::fromValue(standIn));
    }
    return std::static_pointer_cast<StandIn>(standIn);
  }

 protected:
  /// Does nothing when the script's class has no such method.
  template <class... Arguments>
  void tell(const char* selector, const Arguments&... arguments) const {
    const patch::Object object{pointer_.lock(), class_};
    const auto method =
        object.pointer ? class_->find(patch::MethodKind::instance, selector) : nullptr;
    if (method && method->runScript) {
      method->runScript(QVariant::fromValue(object),
                        {patch::BridgeOf<Arguments>::to(arguments)...});
    }
  }

 private:
  std::weak_ptr<void> pointer_;
  patch::Class* class_ = nullptr;
};

}  // namespace shell
