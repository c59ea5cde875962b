#include "service/account/Places.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

namespace service {
namespace {

constexpr Place kPlaces[] = {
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

/// The cosine of the angle between two points of the globe: greater is nearer.
double nearness(const Place& place, double longitude, double latitude) {
  constexpr double kDegree = std::numbers::pi / 180;
  return std::sin(place.latitude * kDegree) * std::sin(latitude * kDegree) +
         std::cos(place.latitude * kDegree) * std::cos(latitude * kDegree) *
             std::cos((place.longitude - longitude) * kDegree);
}

template <class Test>
std::vector<const Place*> placesWith(Test test) {
  std::vector<const Place*> found;
  for (const Place& place : kPlaces) {
    if (test(place)) found.push_back(&place);
  }
  return found;
}

}  // namespace

std::vector<const Place*> placesNear(double longitude, double latitude) {
  std::vector<const Place*> found = placesWith([](const Place&) { return true; });
  std::ranges::sort(found, std::greater(),
                    [&](const Place* place) { return nearness(*place, longitude, latitude); });
  return found;
}

std::vector<const Place*> placesNamed(std::string_view text) {
  return placesWith([&](const Place& place) {
    return (std::string(place.nation) + place.city + place.name).find(text) != std::string::npos;
  });
}

const Place* findPlace(std::string_view id) {
  const auto found = placesWith([&](const Place& place) { return place.id == id; });
  return found.empty() ? nullptr : found.front();
}

const Place* placeOf(const zelvar::FileExtInfo& media) {
  if (const Place* chosen = findPlace(media.event_id())) return chosen;
  if (media.longitude() == 0 && media.latitude() == 0) return nullptr;
  return std::ranges::max_element(kPlaces, {}, [&](const Place& place) {
    return nearness(place, media.longitude(), media.latitude());
  });
}

}  // namespace service
