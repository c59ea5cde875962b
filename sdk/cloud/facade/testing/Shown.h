#pragma once

#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

/// What a block gets, as a short text that a test can compare.
namespace facade::testing {

/// A model's name, or what stands for it; "-" for null.
QString shown(const ZelvarModel* model);
/// "ok", or the code with a domain other than the facade's in front.
QString shown(const platform::Error& error);
QString shown(ZelvarDataFrom source);
QString shown(const QString& text);
/// Only how many bytes: "20B".
QString shown(const QByteArray& bytes);
QString shown(const QVariant& value);
QString shown(const QSet<QString>& texts);

template <std::integral Number>
QString shown(Number number) {
  if constexpr (std::same_as<Number, bool>) {
    return number ? "yes" : "no";
  } else {
    return QString::number(number);
  }
}

template <std::derived_from<ZelvarModel> Model>
QString shown(const std::shared_ptr<Model>& model) {
  return shown(model.get());
}

template <class Value>
QString shown(const QList<Value>& list) {
  QStringList texts;
  for (const Value& value : list) texts << shown(value);
  return '[' + texts.join(',') + ']';
}

template <class Map>
requires requires(Map map) {
  map.keyValueBegin();
}
QString shown(const Map& map) {
  QStringList texts;
  for (const auto& [key, value] : map.asKeyValueRange()) texts << shown(key) + '=' + shown(value);
  texts.sort();
  return '{' + texts.join(',') + '}';
}

}  // namespace facade::testing
