#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// What files and directories have in common. Times are milliseconds since 1970. Any thread.
class ZelvarItem : public ZelvarModel {
  ZELVAR_MODEL(ZelvarItem, ZelvarModel);
  ZELVAR_FIELD(QString, name, setName);
  ZELVAR_FIELD(QString, pdirName, setPdirName);
  ZELVAR_FIELD(QByteArray, pdirkey, setPdirkey);  // of the directory that lists it
  ZELVAR_FIELD(uint64_t, ctime, setCtime);
  ZELVAR_FIELD(uint64_t, mtime, setMtime);

  bool isDir() const;
};
