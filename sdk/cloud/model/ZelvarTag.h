#pragma once

#include "sdk/cloud/model/ZelvarFile.h"

/// What the service has recognised in pictures. Two tags are equal when they have the same name.
/// Any thread. The app does not use it yet.
class ZelvarTag : public ZelvarModel {
  ZELVAR_MODEL(ZelvarTag, ZelvarModel);
  ZELVAR_FIELD(int64_t, tagId, setTagId);
  ZELVAR_FIELD(QString, tagName, setTagName);
  ZELVAR_FIELD(QString, assortmentName, setAssortmentName);  // its category
  ZELVAR_FIELD(ZelvarFilePtr, coverPic, setCoverPic);

  bool isEqual(const platform::Model& other) const override;
  size_t hash() const override;
};
