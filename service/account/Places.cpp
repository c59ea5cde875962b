#include "service/account/Places.h"

#include <unicode/locid.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <unordered_map>

#include "service/account/CityTable.h"

namespace service {
namespace {

constexpr double kFarthestKm = 30;
constexpr double kKmPerDegree = 111.2;

const Place kSights[] = {
    {"p1", "天安门广场", "北京", "中国", 116.397, 39.908},
    {"p2", "颐和园", "北京", "中国", 116.275, 39.999},
    {"p3", "外滩", "上海", "中国", 121.490, 31.240},
    {"p4", "西湖", "杭州", "中国", 120.144, 30.246},
    {"p5", "世界之窗", "深圳", "中国", 113.973, 22.537},
    {"p6", "宽窄巷子", "成都", "中国", 104.055, 30.670},
    {"p7", "维多利亚港", "香港", "中国", 114.172, 22.293},
    {"p8", "浅草寺", "东京", "日本", 139.797, 35.715},
    {"p9", "埃菲尔铁塔", "巴黎", "法国", 2.294, 48.858},
    {"p10", "大本钟", "伦敦", "英国", -0.125, 51.501},
    {"p11", "勃兰登堡门", "柏林", "德国", 13.378, 52.516},
    {"p12", "中央公园", "纽约", "美国", -73.966, 40.782},
    {"p13", "悉尼歌剧院", "悉尼", "澳大利亚", 151.215, -33.857},
};

std::string chineseNameOf(const char* nation) {
  icu::UnicodeString name;
  std::string text;
  return icu::Locale("", nation).getDisplayCountry("zh", name).toUTF8String(text);
}

/// All cities, from south to north.
const std::vector<Place>& cities() {
  static const std::vector<Place> all = [] {
    std::map<std::string_view, std::string> nations;
    std::vector<Place> made;
    for (const auto& [id, name, nation, longitude, latitude, thousands] : city_table::kCities) {
      std::string& nationName = nations[nation];
      if (nationName.empty()) nationName = chineseNameOf(nation);
      made.push_back({id, name, name, nationName, longitude, latitude, thousands});
    }
    return made;
  }();
  return all;
}

}  // namespace

std::vector<const Place*> citiesNear(double longitude, double latitude) {
  constexpr double kDegrees = kFarthestKm / kKmPerDegree;
  const double kmPerDegreeEast = kKmPerDegree * std::cos(latitude * std::numbers::pi / 180);
  std::vector<std::pair<double, const Place*>> found;
  for (auto city = std::ranges::lower_bound(cities(), latitude - kDegrees, {}, &Place::latitude);
       city != cities().end() && city->latitude < latitude + kDegrees; ++city) {
    const double east = (city->longitude - longitude) * kmPerDegreeEast;
    const double km = std::hypot(east, (city->latitude - latitude) * kKmPerDegree);
    if (km <= kFarthestKm) found.emplace_back(km / std::sqrt(city->thousands), &*city);
  }
  std::ranges::sort(found);
  std::vector<const Place*> likeliestFirst;
  for (const auto& [distance, city] : found) likeliestFirst.push_back(city);
  return likeliestFirst;
}

std::vector<const Place*> citiesNamed(std::string_view text) {
  std::vector<const Place*> found;
  for (const Place& city : cities()) {
    const bool isNamed = (city.nation + std::string(city.name)).find(text) != std::string::npos;
    if (isNamed) found.push_back(&city);
  }
  std::ranges::stable_sort(found, std::greater(), &Place::thousands);
  return found;
}

const Place* findPlace(std::string_view id) {
  static const auto all = [] {
    std::unordered_map<std::string_view, const Place*> made;
    for (const Place& sight : kSights) made.emplace(sight.id, &sight);
    for (const Place& city : cities()) made.emplace(city.id, &city);
    return made;
  }();
  const auto found = all.find(id);
  return found == all.end() ? nullptr : found->second;
}

const Place* placeOf(const zelvar::FileExtInfo& media) {
  if (const Place* chosen = findPlace(media.event_id())) return chosen;
  if (media.longitude() == 0 && media.latitude() == 0) return nullptr;
  const std::vector<const Place*> near = citiesNear(media.longitude(), media.latitude());
  return near.empty() ? nullptr : near.front();
}

}  // namespace service
