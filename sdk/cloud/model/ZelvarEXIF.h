#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The details of a picture, as texts that the service has formatted. Any thread.
class ZelvarEXIF : public ZelvarModel {
  ZELVAR_MODEL(ZelvarEXIF, ZelvarModel);
  ZELVAR_FIELD(QString, name, setName);
  ZELVAR_FIELD(QString, fid, setFid);
  ZELVAR_FIELD(QByteArray, pdirkey, setPdirkey);
  ZELVAR_FIELD(QString, take_poi, setTake_poi);
  ZELVAR_FIELD(QString, picture_iso, setPicture_iso);
  ZELVAR_FIELD(QString, dimension, setDimension);
  ZELVAR_FIELD(QString, take_device, setTake_device);
  ZELVAR_FIELD(QString, fnumber, setFnumber);
  ZELVAR_FIELD(QString, focus_length, setFocus_length);
  ZELVAR_FIELD(QString, exposure_time, setExposure_time);
  ZELVAR_FIELD(QString, take_time, setTake_time);
};
