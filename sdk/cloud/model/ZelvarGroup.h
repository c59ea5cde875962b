#pragma once

#include "sdk/cloud/model/ZelvarFile.h"

/// A named group of the user's pictures. Any thread.
class ZelvarGroup : public ZelvarModel {
  ZELVAR_MODEL(ZelvarGroup, ZelvarModel);
  ZELVAR_FIELD(int64_t, groupId, setGroupId);
  ZELVAR_FIELD(QString, groupName, setGroupName);
  ZELVAR_FIELD(int64_t, photoCount, setPhotoCount);
  ZELVAR_FIELD(int64_t, mTime, setMTime);
  ZELVAR_FIELD(int64_t, cTime, setCTime);
  ZELVAR_FIELD(ZelvarFilePtr, coverFile, setCoverFile);
};
