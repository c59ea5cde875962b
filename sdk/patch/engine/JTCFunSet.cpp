#include "sdk/patch/engine/JTCFunSet.h"

#include "base/Process.h"
#include "base/Wait.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

using Step = std::function<void()>;

struct ScriptHeap {
  std::mutex mutex;
  std::map<void*, std::unique_ptr<void, decltype(&std::free)>> blocks;
};

void* allocate(uint64_t size) {
  constexpr uint64_t kMaxSize = 1 << 30;
  void* const address = size <= kMaxSize ? std::calloc(1, size) : nullptr;
  ScriptHeap& heap = *base::shared<ScriptHeap>();
  const std::lock_guard lock(heap.mutex);
  if (address) heap.blocks.try_emplace(address, address, &std::free);
  return address;
}

/// Ignores any address but that of a live block.
void release(void* address) {
  ScriptHeap& heap = *base::shared<ScriptHeap>();
  const std::lock_guard lock(heap.mutex);
  heap.blocks.erase(address);
}

struct JTWeakObj {
  std::weak_ptr<void> pointer;
  Class* cls = nullptr;
};

/// Texts, collections and classes never end, and stand for themselves.
QVariant createWeakObj(const QVariant& value) {
  const Object* const object = held<Object>(value);
  return object ? wrap(std::make_shared<JTWeakObj>(object->pointer, object->cls)) : value;
}

QVariant readObjFromWeakObj(const QVariant& value) {
  const auto weak = unwrap<JTWeakObj>(value);
  if (!weak) return value;
  const Object object{weak->pointer.lock(), weak->cls};
  return object.pointer ? QVariant::fromValue(object) : QVariant();
}

void synchronizedOnObject(const QVariant& value, const Step& block) {
  if (!value.isValid() || !block) return;
  const Object* const object = held<Object>(value);
  const auto monitor = object ? Runtime::shared().monitor(*object) : base::shared<Monitor>();
  const std::lock_guard lock(*monitor);
  block();
}

void ocTry(const Step& attempt, const std::function<void(const QVariantMap&)>& handler,
           const Step& finally) {
  if (!attempt || !handler)
    throw Exception{"InvalidArgument", "a try and a catch block are needed"};
  try {
    if (const auto failure = catching(attempt)) {
      QVariantMap facts{{"name", failure->name}};
      if (!failure->reason.isNull()) facts.insert("reason", failure->reason);
      handler(facts);
    }
  } catch (...) {
    if (finally) finally();
    throw;
  }
  if (finally) finally();
}

void ocSleep(double seconds) {
  base::pause(base::Millis(static_cast<int64_t>(integerBits(std::max(0.0, seconds * 1000)))));
}

}  // namespace

void JTCFunSet::open() {
  ClassBuilder<JTWeakObj>("JTWeakObj");
  ClassBuilder<JTCFunSet>("JTCFunSet")
      .classMethod("malloc:", &allocate)
      .classMethod("free:", &release)
      .classMethod("createWeakObj:", &createWeakObj)
      .classMethod("readObjFromWeakObj:", &readObjFromWeakObj)
      .classMethod("synchronizedOnObject::", &synchronizedOnObject)
      .classMethod("isClassExistByString:",
                   [](const QString& name) { return Runtime::shared().find(name) != nullptr; })
      .classMethod("JSObjToOCObj:", [](const QVariant& value) { return value; })
      .classMethod("ocTry:::", &ocTry)
      .classMethod("ocThrow:", [](const Exception& exception) { throw exception; })
      .classMethod("ocSleep:", &ocSleep);
  addGraphics();
  addDispatch();
}

}  // namespace patch
