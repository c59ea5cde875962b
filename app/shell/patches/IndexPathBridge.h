#pragma once

#include "platform/ui/lists/IndexPath.h"
#include "sdk/patch/runtime/Bridge.h"

/// Scripts know it as {section, item}.
template <>
struct patch::Bridge<ui::IndexPath> {
  static QByteArray encoding() { return "@"; }
  static QVariant to(ui::IndexPath path) {
    return QVariantMap{{"section", path.section}, {"item", path.item}};
  }
  static ui::IndexPath from(const QVariant& slot) {
    const QVariantMap map = slot.toMap();
    return {map.value("section", -1).toInt(), map.value("item", -1).toInt()};
  }
};
