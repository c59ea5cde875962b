// With ScriptValue: the one file that knows the script engine's C interface.

#include "sdk/patch/engine/ScriptContext.h"

#include <JavaScriptCore/JavaScript.h>
// The GLib headers use this name, which Qt defines as a macro.
#undef signals
#include <jsc/jsc.h>

#include "base/Process.h"
#include "sdk/patch/engine/Reports.h"

// Exported, but declared in no installed header. JSGarbageCollect() only hints.
extern "C" {
JS_EXPORT void JSSynchronousGarbageCollectForDebugging(JSContextRef);
JS_EXPORT void JSContextGroupSetExecutionTimeLimit(JSContextGroupRef, double seconds,
                                                   bool (*shouldStop)(JSContextRef, void*), void*);
}

namespace patch {
namespace {

const QString kNativeException = QStringLiteral("__nativeException");
constexpr double kMaxElements = 1 << 24;
constexpr double kMaxSeconds = 2;
constexpr base::Millis kPatience = std::chrono::seconds(1);

/// C++ exceptions must not unwind the engine's frames: one waits here while the scripts unwind.
/// Until the outermost of them has ended, native code can neither call nor be called.
thread_local std::exception_ptr pendingException;

void throwPending() {
  if (pendingException) std::rethrow_exception(pendingException);
}

/// For what the C interface gives: it swallows a stop that strikes inside, and the value is lost.
template <class T>
T checked(T result) {
  throwPending();
  return result;
}

class Text {
 public:
  explicit Text(JSStringRef owned) : text_(owned, &JSStringRelease) {}
  explicit Text(const QString& text)
      : Text(JSStringCreateWithCharacters(text.utf16(), text.size())) {}
  operator JSStringRef() const { return text_.get(); }

 private:
  std::unique_ptr<OpaqueJSString, decltype(&JSStringRelease)> text_;
};

QString fromText(JSStringRef text) {
  if (!text || JSStringGetLength(text) == 0) return "";
  return QString(reinterpret_cast<const QChar*>(JSStringGetCharactersPtr(text)),
                 static_cast<qsizetype>(JSStringGetLength(text)));
}

JSGlobalContextRef makeContext() {
  // Patches are small. The interpreter starts sooner, and needs neither executable memory nor the
  // fault signals, which are the crash reporter's.
  static std::once_flag once;
  std::call_once(once, [] {
    for (const char* const option : {"useJIT", "useWasm", "useConcurrentGC"})
      jsc_options_set_boolean(option, false);
    jsc_options_set_uint("numberOfGCMarkers", 1);
  });
  return JSGlobalContextCreate(nullptr);
}

}  // namespace

/// Takes the native values of collected boxes to the main thread: a finalizer must not call the
/// engine, and screens must not end on the thread that happened to collect.
class ScriptContext::Graveyard : public std::enable_shared_from_this<Graveyard> {
 public:
  void bury(QVariant value) {
    std::unique_lock lock(mutex_);
    values_.append(std::move(value));
    if (values_.size() > 1) return;
    lock.unlock();
    main_->post([self = shared_from_this()] { self->take(); });
  }
  QVariantList take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(values_, {});
  }

 private:
  const base::ExecutorPtr main_ = base::mainExecutor();
  std::mutex mutex_;
  QVariantList values_;
};

struct ScriptValue::Root {
  ~Root() {
    if (const auto alive = context.lock()) JSValueUnprotect(alive->context_, value);
  }
  std::weak_ptr<ScriptContext> context;
  JSValueRef value;
};

/// The context, entered for one operation.
struct ScriptValue::Scope {
  ~Scope() {
    if (pendingException && owner.jsCallLock_.isHeldOnce()) owner.forgetStoppedScript();
  }
  operator JSContextRef() const { return owner.context_; }
  ScriptValue keep(JSValueRef value) const { return {owner, checked(value)}; }
  JSValueRef raw(const ScriptValue& value) const {
    return value.root_ ? value.root_->value : JSValueMakeUndefined(*this);
  }
  std::vector<JSValueRef> raw(const ScriptValues& values) const {
    std::vector<JSValueRef> list;
    for (const ScriptValue& value : values) list.push_back(raw(value));
    return list;
  }
  /// Null for a primitive.
  JSObjectRef object(const ScriptValue& value) const {
    return JSValueIsObject(*this, raw(value)) ? const_cast<JSObjectRef>(raw(value)) : nullptr;
  }

  ScriptContext& owner = ScriptContext::shared();
  const std::lock_guard<Monitor> lock{owner.jsCallLock_};
};

/// The private data of an opaque value or a native function.
struct ScriptContext::Box {
  QVariant value;
  ScriptValue::NativeFunction function;
  std::shared_ptr<Graveyard> graveyard;

  static Box& of(JSObjectRef object) { return *static_cast<Box*>(JSObjectGetPrivate(object)); }

  static JSClassRef valueClass() {
    static const JSClassRef cls = makeClass(nullptr);
    return cls;
  }
  static JSClassRef functionClass() {
    static const JSClassRef cls = makeClass(call);
    return cls;
  }

 private:
  static JSClassRef makeClass(JSObjectCallAsFunctionCallback callback) {
    JSClassDefinition definition = kJSClassDefinitionEmpty;
    definition.callAsFunction = callback;
    definition.finalize = [](JSObjectRef object) {
      const std::unique_ptr<Box> box(&of(object));
      if (box->value.isValid()) box->graveyard->bury(std::move(box->value));
    };
    return JSClassCreate(&definition);
  }

  static JSValueRef call(JSContextRef context, JSObjectRef callee, JSObjectRef, size_t count,
                         const JSValueRef values[], JSValueRef* thrown) {
    try {
      // A script that has caught the stand-in error must not go on calling.
      throwPending();
      const ScriptValue::Scope scope;
      try {
        ScriptValues arguments;
        for (size_t index = 0; index < count; ++index)
          arguments.push_back(scope.keep(values[index]));
        return scope.raw(checked(of(callee).function(arguments)));
      } catch (const Exception& failure) {
        const JSValueRef message =
            JSValueMakeString(scope, Text(failure.name + ": " + failure.reason));
        *thrown = JSObjectMakeError(scope, 1, &message, nullptr);
        scope.keep(*thrown).set(kNativeException,
                                ScriptValue::opaque(QVariant::fromValue(failure)));
      }
    } catch (...) {
      pendingException = std::current_exception();
      *thrown = JSObjectMakeError(context, 0, nullptr, nullptr);
    }
    return nullptr;
  }
};

// ---- ScriptContext

ScriptContext& ScriptContext::shared() {
  return *base::shared<ScriptContext>();
}

ScriptContext::ScriptContext()
    : graveyard_(std::make_shared<Graveyard>()), context_(makeContext()) {
  // An endless script would hold the lock, and freeze the app, at every start.
  limitTime(kMaxSeconds);
}

ScriptContext::~ScriptContext() {
  JSGlobalContextRelease(context_);
}

void ScriptContext::limitTime(double seconds) {
  maxSeconds_ = seconds;
  const auto stop = [](JSContextRef, void* context) {
    if (!pendingException)
      report(ExceptionType::uncaught, "js exception: Timeout: the script ran for too long");
    pendingException = std::make_exception_ptr(Stopped());
    // The engine ends the innermost script only, and then watches no longer.
    auto& self = *static_cast<ScriptContext*>(context);
    self.limitTime(self.maxSeconds_);
    return true;
  };
  JSContextGroupSetExecutionTimeLimit(JSContextGetGroup(context_), seconds, stop, this);
}

bool ScriptContext::enter(const std::function<void()>& step) {
  if (!jsCallLock_.lock(kPatience)) return false;
  const ScriptValue::Scope scope;
  jsCallLock_.unlock();  // the scope has locked it again
  step();
  return true;
}

ScriptValue ScriptContext::global() {
  const ScriptValue::Scope scope;
  return scope.keep(JSContextGetGlobalObject(scope));
}

ScriptValue ScriptContext::evaluate(const QString& text, const QString& sourceName) {
  const ScriptValue::Scope scope;
  JSValueRef exception = nullptr;
  const JSValueRef result =
      JSEvaluateScript(scope, Text(text), nullptr, Text(sourceName), 1, &exception);
  return hasFailed(exception) ? ScriptValue() : scope.keep(result);
}

void ScriptContext::collectGarbage() {
  const ScriptValue::Scope scope;
  JSSynchronousGarbageCollectForDebugging(scope);
}

/// It has not run its finally blocks, which restore these.
void ScriptContext::forgetStoppedScript() {
  for (const char* const name : {"self", "callStack", "blockMap"})
    JSObjectSetProperty(context_, JSContextGetGlobalObject(context_), Text(name),
                        JSValueMakeUndefined(context_), 0, nullptr);
  pendingException = nullptr;
}

bool ScriptContext::hasFailed(JSValueRef exception) {
  if (!exception && !pendingException) return false;
  throwPending();
  const ScriptValue error(*this, exception);
  const QVariant native = error[kNativeException].unbox();
  if (const auto* const failure = held<Exception>(native)) throw *failure;
  report(ExceptionType::uncaught, "js exception: " + error.toString());
  return true;
}

// ---- ScriptValue

ScriptValue::ScriptValue(ScriptContext& context, JSValueRef value) {
  if (!value) return;
  JSValueProtect(context.context_, value);
  root_ = std::make_shared<Root>(context.weak_from_this(), value);
}

ScriptValue ScriptValue::boolean(bool value) {
  const Scope scope;
  return scope.keep(JSValueMakeBoolean(scope, value));
}

ScriptValue ScriptValue::number(double value) {
  const Scope scope;
  return scope.keep(JSValueMakeNumber(scope, value));
}

ScriptValue ScriptValue::string(const QString& text) {
  const Scope scope;
  return scope.keep(JSValueMakeString(scope, Text(text)));
}

ScriptValue ScriptValue::array(const ScriptValues& elements) {
  const Scope scope;
  return scope.keep(JSObjectMakeArray(scope, elements.size(), scope.raw(elements).data(), nullptr));
}

ScriptValue ScriptValue::object(std::initializer_list<std::pair<QString, ScriptValue>> members) {
  const Scope scope;
  const ScriptValue object = scope.keep(JSObjectMake(scope, nullptr, nullptr));
  for (const auto& [name, value] : members) object.set(name, value);
  return object;
}

ScriptValue ScriptValue::opaque(QVariant value) {
  using Box = ScriptContext::Box;
  const Scope scope;
  auto box = std::make_unique<Box>(Box{std::move(value), {}, scope.owner.graveyard_});
  return scope.keep(JSObjectMake(scope, Box::valueClass(), box.release()));
}

ScriptValue ScriptValue::function(NativeFunction function) {
  using Box = ScriptContext::Box;
  const Scope scope;
  auto box = std::make_unique<Box>(Box{.function = std::move(function)});
  return scope.keep(JSObjectMake(scope, Box::functionClass(), box.release()));
}

ScriptValue::Kind ScriptValue::kind() const {
  const Scope scope;
  const JSValueRef value = scope.raw(*this);
  switch (JSValueGetType(scope, value)) {
    case kJSTypeBoolean:
      return Kind::boolean;
    case kJSTypeNumber:
      return Kind::number;
    case kJSTypeString:
      return Kind::string;
    case kJSTypeObject:
      break;
    default:
      return Kind::none;
  }
  if (JSValueIsObjectOfClass(scope, value, ScriptContext::Box::valueClass())) return Kind::opaque;
  if (JSValueIsArray(scope, value)) return Kind::array;
  return JSObjectIsFunction(scope, const_cast<JSObjectRef>(value)) ? Kind::function : Kind::object;
}

bool ScriptValue::toBool() const {
  const Scope scope;
  return JSValueToBoolean(scope, scope.raw(*this));
}

double ScriptValue::toNumber() const {
  const Scope scope;
  return checked(JSValueToNumber(scope, scope.raw(*this), nullptr));
}

QString ScriptValue::toString() const {
  const Scope scope;
  if (!exists()) return {};
  const Text copy(JSValueToStringCopy(scope, scope.raw(*this), nullptr));
  return checked(fromText(copy));
}

QVariant ScriptValue::unbox() const {
  const Scope scope;
  return kind() == Kind::opaque ? ScriptContext::Box::of(scope.object(*this)).value : QVariant();
}

ScriptValue ScriptValue::operator[](const QString& name) const {
  const Scope scope;
  const JSObjectRef object = scope.object(*this);
  return scope.keep(object ? JSObjectGetProperty(scope, object, Text(name), nullptr) : nullptr);
}

void ScriptValue::set(const QString& name, const ScriptValue& value) const {
  const Scope scope;
  if (const JSObjectRef object = scope.object(*this))
    JSObjectSetProperty(scope, object, Text(name), scope.raw(value), 0, nullptr);
  throwPending();
}

QStringList ScriptValue::keys() const {
  const Scope scope;
  const JSObjectRef object = scope.object(*this);
  if (!object) return {};
  const JSPropertyNameArrayRef names = JSObjectCopyPropertyNames(scope, object);
  QStringList list;
  for (size_t index = 0; index < JSPropertyNameArrayGetCount(names); ++index)
    list.append(fromText(JSPropertyNameArrayGetNameAtIndex(names, index)));
  JSPropertyNameArrayRelease(names);
  return checked(list);
}

ScriptValues ScriptValue::elements() const {
  const Scope scope;
  if (kind() != Kind::array) return {};
  const double count = (*this)["length"].toNumber();
  if (count > kMaxElements) throw Exception{"Range", "the array is too long"};
  ScriptValues list;
  for (unsigned index = 0; index < count; ++index)
    list.push_back(
        scope.keep(JSObjectGetPropertyAtIndex(scope, scope.object(*this), index, nullptr)));
  return list;
}

std::optional<ScriptValue> ScriptValue::call(const ScriptValues& arguments) const {
  const Scope scope;
  if (kind() != Kind::function) return std::nullopt;
  throwPending();
  JSValueRef exception = nullptr;
  const JSValueRef result =
      JSObjectCallAsFunction(scope, scope.object(*this), nullptr, arguments.size(),
                             scope.raw(arguments).data(), &exception);
  if (scope.owner.hasFailed(exception)) return std::nullopt;
  return scope.keep(result);
}

}  // namespace patch
