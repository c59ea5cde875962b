#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// An organisation account that the user belongs to. Any thread.
class ZelvarOrganization : public ZelvarModel {
  ZELVAR_MODEL(ZelvarOrganization, ZelvarModel);
  ZELVAR_FIELD(int64_t, groupId, setGroupId);
  ZELVAR_FIELD(QByteArray, mainkey, setMainkey);
  ZELVAR_FIELD(uint64_t, total_space, setTotal_space);
  ZELVAR_FIELD(uint64_t, used_space, setUsed_space);
  ZELVAR_FIELD(QString, logo, setLogo);
};
