#pragma once

#include <QVariantMap>
#include <optional>

#include "sdk/chatapp/GXApiObject.h"

/// A media message and its object in the flat form that a record carries. A plain value.
struct GXMediaInternalMessage {
  QString title;
  QString description;
  QByteArray thumbData;
  QString mediaTagName;
  /// 2 to 8 in the order of GXMediaObject; anything else is no object.
  uint64_t objectType = 0;
  QString extInfo;
  QString fileExt;
  QByteArray fileData;
  QString mediaUrl;
  QString mediaLowBandUrl;
  QString mediaDataUrl;
  QString mediaLowBandDataUrl;
  QString messageExt;
  QString messageAction;

  static GXMediaInternalMessage of(const GXMediaMessage& message);
  /// None when the type is unknown.
  std::optional<GXMediaMessage> toMessage() const;

  /// Both leave the file data out, which has a way of its own. A value of the wrong kind is absent.
  static GXMediaInternalMessage read(const QVariantMap& record);
  void write(QVariantMap& record) const;

  /// It has a URL, data or extInfo, and no field is larger than the chat app takes.
  bool isValid() const;
};

namespace chatapp {

/// Null when the value is missing or of another kind.
template <class T>
T valueIn(const QVariantMap& record, const char* key) {
  const QVariant value = record.value(key);
  return value.metaType() == QMetaType::fromType<T>() ? value.value<T>() : T();
}

template <class T>
void putIfSet(QVariantMap& record, const char* key, const T& value) {
  if (!value.isNull()) record.insert(key, value);
}

}  // namespace chatapp
