#pragma once

#include <QPointF>
#include <QSizeF>

#include "platform/foundation/records/FieldValue.h"

/// Lets records have sizes and points as fields; each is stored as a list of two numbers.
namespace platform {

template <>
struct FieldValue<QPointF> {
  static QVariant toVariant(QPointF point) { return QVariantList{point.x(), point.y()}; }
  static QPointF fromVariant(const QVariant& variant) {
    const QVariantList numbers = variant.toList();
    return {numbers.value(0).toDouble(), numbers.value(1).toDouble()};
  }
};

template <>
struct FieldValue<QSizeF> {
  static QVariant toVariant(QSizeF size) { return QVariantList{size.width(), size.height()}; }
  static QSizeF fromVariant(const QVariant& variant) {
    const QPointF corner = FieldValue<QPointF>::fromVariant(variant);
    return {corner.x(), corner.y()};
  }
};

}  // namespace platform
