#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// A named place. Any thread.
class ZelvarPOI : public ZelvarModel {
  ZELVAR_MODEL(ZelvarPOI, ZelvarModel);
  ZELVAR_FIELD(QString, poi_id, setPoi_id);
  ZELVAR_FIELD(QString, city_name, setCity_name);
  ZELVAR_FIELD(QString, nation_name, setNation_name);
  ZELVAR_FIELD(QString, name, setName);
  ZELVAR_FIELD(QString, addr, setAddr);

  /// Country, city and name, else the address. Made once: later changes do not show.
  QString showName() const;
  ZELVAR_FIELD_AS("_showName", QString, storedShowName, setStoredShowName);
};
