#include <algorithm>
#include <map>

#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "service/account/Account.h"
#include "service/account/Items.h"
#include "service/account/Places.h"

namespace service {
namespace {

constexpr int kMostPlaces = 20;
constexpr int kMostFound = 200;

void addPlace(const Place& place, zelvar::PoiInfoMsg& to) {
  auto& address = *to.add_addrs();
  address.set_poi_id(std::string(place.id));
  address.set_name(std::string(place.name));
  // Clients join the names.
  if (place.city != place.name) address.set_city_name(std::string(place.city));
  address.set_nation_name(place.nation);
  address.set_addr(place.nation + std::string(place.city));
}

void findPlaces(const View&, const zelvar::GetPoiInfoByLongLatMsgReq& request,
                zelvar::GetPoiInfoByLongLatMsgRsp& reply) {
  const int count = std::min<int>(static_cast<int>(request.poi_count()), kMostPlaces);
  for (const auto& position : request.positions()) {
    auto& info = *reply.add_pois();
    info.set_longitude(position.longitude());
    info.set_latitude(position.latitude());
    if (const Place* known = findPlace(position.poi_id())) {
      addPlace(*known, info);
      continue;
    }
    for (const Place* city : citiesNear(position.longitude(), position.latitude())) {
      if (info.addrs_size() < count) addPlace(*city, info);
    }
  }
}

void searchPlaces(const View&, const zelvar::PoiSearchByWordMsgReq& request,
                  zelvar::PoiSearchByWordMsgRsp& reply) {
  zelvar::PoiInfoMsg& found = *reply.mutable_poi();
  for (const Place* city : citiesNamed(request.text())) {
    if (found.addrs_size() < kMostFound) addPlace(*city, found);
  }
}

void setPlace(Account& account, const zelvar::LibBatchModEventIDMsgReq& request,
              zelvar::LibBatchModEventIDMsgRsp&) {
  if (!findPlace(request.event_id())) throw Refusal{Code::badRequest};
  for (const auto& each : request.files()) {
    const Entry file = account.tree.file(account.user, each.file_id());
    zelvar::FileExtInfo media = mediaOf(file);
    media.set_event_id(request.event_id());
    account.tree.setMedia(file, media.SerializeAsString());
  }
}

/// The newest picture of each city, by its id.
std::map<std::string_view, int64_t> newestByCity(const View& account) {
  std::map<std::string_view, int64_t> cities;
  account.tree.eachFile(account.user, FileKind::picture, [&](const FileFacts& picture) {
    if (const Place* place = placeOf(mediaOf(picture))) cities.emplace(place->city, picture.id);
  });
  return cities;
}

void listTags(const View& account, const zelvar::GetTagListMsgReq&,
              zelvar::GetTagListMsgRsp& reply) {
  auto& group = *reply.add_assortments();
  group.set_assortment_name("地点");
  int number = 0;
  for (const auto& [city, id] : newestByCity(account)) {
    auto& tag = *group.add_tags();
    tag.set_tag_id(++number);
    tag.set_tag_name(std::string(city));
    fill(account, account.tree.findById(account.user, id).value(), *tag.mutable_cover_pic());
  }
  reply.set_extra_20(static_cast<uint32_t>(number));
}

void search(const View& account, const zelvar::SearchMsgReq& request, zelvar::SearchMsgRsp& reply) {
  const auto size = static_cast<size_t>(std::clamp(request.page_size(), 1, 1000));
  const auto first = static_cast<size_t>(std::max(request.page_num(), 0)) * size;
  const auto found = account.pictures.find(account.user, request.text(), first == 0);
  const size_t end = std::min(first + size, found->size());
  for (size_t each = first; each < end; ++each) {
    const std::optional<Entry> picture = account.tree.findById(account.user, (*found)[each]);
    // It may be gone since the first page.
    if (picture && !picture->bin) fill(account, *picture, *reply.add_pictures());
  }
  reply.set_count(static_cast<uint32_t>(found->size()));
  reply.set_finish_flag(end == found->size() ? 1 : 0);
}

}  // namespace

std::vector<Command> placeCommands() {
  return {command(26500, &setPlace), readAll(command(243403, &listTags)),
          readAll(command(243430, &search)), command(243600, &findPlaces),
          command(243602, &searchPlaces)};
}

}  // namespace service
