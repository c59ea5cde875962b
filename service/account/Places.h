#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sdk/cloud/protocol/item.pb.h"

namespace service {

/// A place that pictures can be taken at: one of the world's larger cities, or a sight in one that
/// a user chose while the cloud still offered some.
struct Place {
  std::string_view id;
  std::string_view name;
  std::string_view city;
  std::string nation;
  double longitude;
  double latitude;
  /// How many thousand people live there.
  int thousands = 0;
};

/// The cities around a position, the likeliest first: a large one reaches farther than its suburbs.
/// None when it lies far from all.
std::vector<const Place*> citiesNear(double longitude, double latitude);
/// The cities of this name, the largest first.
std::vector<const Place*> citiesNamed(std::string_view text);
/// Null for an unknown id.
const Place* findPlace(std::string_view id);
/// The place that the user chose, else the city where the picture was taken, else null.
const Place* placeOf(const zelvar::FileExtInfo& media);

}  // namespace service
