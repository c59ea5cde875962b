#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// A position, in degrees. Any thread.
class ZelvarGPS : public ZelvarModel {
  ZELVAR_MODEL(ZelvarGPS, ZelvarModel);
  ZELVAR_FIELD(double, longitude, setLongitude);
  ZELVAR_FIELD(double, latitude, setLatitude);
  ZELVAR_FIELD(QString, poi_id, setPoi_id);  // the place that it was matched to
};
