#pragma once

#include <string_view>
#include <vector>

#include "sdk/cloud/protocol/item.pb.h"

namespace service {

/// A place that pictures can be taken at.
struct Place {
  const char* id;
  const char* name;
  const char* city;
  const char* nation;
  double longitude;
  double latitude;
};

/// The few places that this cloud knows, the nearest first.
std::vector<const Place*> placesNear(double longitude, double latitude);
std::vector<const Place*> placesNamed(std::string_view text);
/// Null for an unknown id.
const Place* findPlace(std::string_view id);
/// The one that the user chose, else the nearest to where the picture was taken, else null.
const Place* placeOf(const zelvar::FileExtInfo& media);

}  // namespace service
