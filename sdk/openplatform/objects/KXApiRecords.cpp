#include "sdk/openplatform/objects/KXApiRecords.h"

using platform::field;
using platform::RecordTable;

const RecordTable& KXPluginMetadata::fields() {
  using R = KXPluginMetadata;
  static const auto table = RecordTable::of<R>(
      "KXPluginMetadata", nullptr,
      {field<&R::apiVersion>("ApiVersion"), field<&R::scheme>("scheme"),
       field<&R::displayName>("displayName"), field<&R::bundleIdentifier>("bundleIdentifier"),
       field<&R::version>("version"), field<&R::iconFiles>("iconFiles")});
  return table;
}

const RecordTable& KXApiAdItem::fields() {
  using R = KXApiAdItem;
  static const auto table = RecordTable::of<R>(
      "KXApiAdItem", nullptr,
      {field<&R::version>("version"), field<&R::title>("title"), field<&R::description>("desc"),
       field<&R::imageData>("imgdata"), field<&R::target>("target")});
  return table;
}

const RecordTable& KXDataArray::fields() {
  static const auto table =
      RecordTable::of<KXDataArray>("KXDataArray", nullptr, {field<&KXDataArray::array>("array")});
  return table;
}
