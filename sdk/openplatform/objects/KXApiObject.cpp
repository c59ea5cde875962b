#include "sdk/openplatform/objects/KXApiObject.h"

QVariantMap KXApiCommonContentObject::toDictionary() const {
  QVariantMap dictionary{{"layoutType", layoutType}, {"previewimageData", previewImageData}};
  if (!textArray.isEmpty()) dictionary["textArray"] = textArray;
  if (!pictureDataArray.isEmpty())
    dictionary["pictureArray"] = QVariant::fromValue(pictureDataArray);
  return dictionary;
}

KXApiObjectPtr KXApiCommonContentObject::objectWithDictionary(const QVariantMap& dictionary) {
  if (!dictionary.contains("textArray") && !dictionary.contains("pictureArray")) return nullptr;
  const auto object = std::make_shared<KXApiCommonContentObject>();
  object->layoutType = dictionary["layoutType"].toUInt();
  object->previewImageData = dictionary["previewimageData"].toByteArray();
  object->textArray = dictionary["textArray"].toStringList();
  for (const QVariant& picture : dictionary["pictureArray"].toList()) {
    object->pictureDataArray << picture.toByteArray();
  }
  return object;
}
