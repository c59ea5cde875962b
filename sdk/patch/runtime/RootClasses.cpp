#include "sdk/patch/runtime/RootClasses.h"

#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

struct PlainObject {};
/// Stands for the values of one type in a ClassBuilder; it has no instances.
template <class T>
struct ValueOf {
  ValueOf() = delete;
};

Class& classOf(const QVariant& value) {
  return Runtime::shared().classOf(value);
}

const Object& instanceOf(const QVariant& value) {
  if (const Object* const object = held<Object>(value)) return *object;
  throw Exception{"InvalidArgument", describe(value) + " cannot have properties"};
}

QVariant allocate(const QVariant& cls, const QVariantList&) {
  return QVariant::fromValue(Runtime::shared().instantiate(classOf(cls)));
}

QVariant allocateAndInit(const QVariant& cls, const QVariantList&) {
  return classOf(cls).find(MethodKind::instance, "init")->call(allocate(cls, {}), {});
}

void addRoot(Runtime& runtime) {
  using Self = const QVariant&;
  ClassBuilder<PlainObject>(kRootClass, runtime)
      .method("init", [](Self self) { return self; })
      .method("description", &describe)
      .method("class", [](Self self) { return &classOf(self); })
      .method("isEqual:", [](Self self, const QVariant& other) { return self == other; })
      .method("isKindOfClass:", [](Self self, Class* cls) { return classOf(self).inherits(cls); })
      .method("respondsToSelector:",
              [](Self self, const Selector& selector) {
                return classOf(self).find(MethodKind::instance, selector.name) != nullptr;
              })
      .method("getProp:",
              [](Self self, const QString& name) {
                return Runtime::shared().property(instanceOf(self), name);
              })
      .method("setProp:forKey:", [](Self self, const QVariant& value, const QString& name) {
        Runtime::shared().setProperty(instanceOf(self), name, value);
      });
  Class& root = *runtime.find(kRootClass);
  root.replace(MethodKind::ofClass, "alloc", {{"@"}, allocate});
  root.replace(MethodKind::ofClass, "new", {{"@"}, allocateAndInit});
  root.replace(MethodKind::ofClass, "class",
               {{"#"}, [](Self self, const QVariantList&) { return self; }});
}

void addValues(Runtime& runtime) {
  using Text = const QString&;
  ClassBuilder<ValueOf<QString>>("NSString", runtime)
      .method("length", [](Text self) { return self.size(); })
      .method("isEqualToString:", [](Text self, Text other) { return self == other; })
      .method("hasPrefix:", [](Text self, Text other) { return self.startsWith(other); })
      .method("stringByAppendingString:", [](Text self, Text other) -> QString {
        return self + other;
      });
  ClassBuilder<ValueOf<QByteArray>>("NSData", runtime).method("length", [](const QByteArray& self) {
    return self.size();
  });
  ClassBuilder<ValueOf<QVariantList>>("NSArray", runtime)
      .method("count", [](const QVariantList& self) { return self.size(); })
      .method("objectAtIndex:", [](const QVariantList& self, qsizetype index) {
        if (index < 0 || index >= self.size())
          throw Exception{"Range", QString("index %1 of %2").arg(index).arg(self.size())};
        return self[index];
      });
  ClassBuilder<ValueOf<QVariantMap>>("NSDictionary", runtime)
      .method("count", [](const QVariantMap& self) { return self.size(); })
      .method("objectForKey:", [](const QVariantMap& self, Text key) { return self.value(key); });
  ClassBuilder<ValueOf<std::nullptr_t>>("NSNull", runtime);
}

}  // namespace

void addRootClasses(Runtime& runtime) {
  addRoot(runtime);
  addValues(runtime);
  runtime.add("NSBlock", runtime.find(kRootClass), {.type = &typeid(Block)});
  ClassBuilder<Exception>("NSException", runtime)
      .classMethod("exceptionWithName:reason:userInfo:",
                   [](const QString& name, const QString& reason, const QVariantMap&) {
                     return std::make_shared<Exception>(Exception{name, reason});
                   })
      .method("name", [](const Exception& self) { return self.name; })
      .method("reason", [](const Exception& self) { return self.reason; });
}

QString valueClassName(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::QString:
      return "NSString";
    case QMetaType::QByteArray:
      return "NSData";
    case QMetaType::QVariantList:
      return "NSArray";
    case QMetaType::QVariantMap:
      return "NSDictionary";
    case QMetaType::Nullptr:
      return "NSNull";
    default:
      return kRootClass;
  }
}

}  // namespace patch
