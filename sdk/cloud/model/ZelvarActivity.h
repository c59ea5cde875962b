#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// A campaign that the service announces. Two are equal when they have the same id. Any thread.
class ZelvarActivity : public ZelvarModel {
  ZELVAR_MODEL(ZelvarActivity, ZelvarModel);
  ZELVAR_FIELD(int64_t, actId, setActId);
  ZELVAR_FIELD(QString, urlStr, setUrlStr);
  ZELVAR_FIELD(int64_t, startTime, setStartTime);  // milliseconds since 1970
  ZELVAR_FIELD(int64_t, endTime, setEndTime);
  ZELVAR_FIELD(QString, message, setMessage);
  ZELVAR_FIELD(QString, imageUrl, setImageUrl);
  ZELVAR_FIELD_AS("_isNew", bool, storedIsNew, setIsNew);

  /// Not begun yet, or over.
  bool isOutdate() const;
  /// Not seen yet, and running.
  bool isNew() const { return storedIsNew() && !isOutdate(); }

  bool isEqual(const platform::Model& other) const override;
  size_t hash() const override;
};

/// An activity for the notice bar.
class ZelvarYellowBarActivity : public ZelvarActivity {
  ZELVAR_MODEL(ZelvarYellowBarActivity, ZelvarActivity);
  ZELVAR_FIELD(QString, barTitle, setBarTitle);
};
