// Where pictures were taken and what they show.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/place.pb.h"

using namespace facade;

namespace {

constexpr uint32_t nearbyCount = 20;

ZelvarPOIList placesOf(const zelvar::PoiInfoMsg& position) {
  return modelsOf(position.addrs(), poiWithAddr);
}

ZelvarPOIPtr firstPlaceOf(const zelvar::PoiInfoMsg& position) {
  return position.addrs().empty() ? std::make_shared<ZelvarPOI>() : poiWithAddr(position.addrs(0));
}

auto tagsOf(const zelvar::GetTagListMsgRsp& response) {
  ZelvarTagList tags;
  for (const zelvar::Assortment& assortment : response.assortments()) {
    for (const zelvar::Tag& item : assortment.tags()) {
      const auto& tag = tags.emplaceBack(std::make_shared<ZelvarTag>());
      tag->setTagId(item.tag_id());
      tag->setTagName(toText(item.tag_name()));
      tag->setAssortmentName(toText(assortment.assortment_name()));
      tag->setCoverPic(fileWithFileItem(item.cover_pic()));
    }
  }
  return std::tuple(tags, response.extra_20());
}

}  // namespace

void ZelvarSDK::fetchPOI(const ZelvarGPSList& positions, Block<ZelvarPOIList> block) {
  core().fetchPOI(placeRequestOf(positions), converting(std::move(block), [](const auto& response) {
                    return modelsOf(response.pois(), firstPlaceOf);
                  }));
}

void ZelvarSDK::fetchNearbyPOI(const ZelvarGPSPtr& position, Block<ZelvarPOIList> block) {
  auto request = placeRequestOf({position});
  request->mutable_positions(0)->clear_poi_id();
  request->set_poi_count(nearbyCount);
  core().fetchPOI(std::move(request), converting(std::move(block), [](const auto& response) {
                    return response.pois().empty() ? ZelvarPOIList() : placesOf(response.pois(0));
                  }));
}

void ZelvarSDK::searchPOI(const QString& text, Block<ZelvarPOIList> block) {
  core().searchPOI(utf8(text), converting(std::move(block), placesOf));
}

void ZelvarSDK::modifyPOI(const ZelvarPOIPtr& place, const ZelvarFileList& files,
                          StatusBlock block) {
  auto request = std::make_unique<zelvar::LibBatchModEventIDMsgReq>();
  request->set_event_id(utf8(place->poi_id()));
  for (const ZelvarFilePtr& file : files) {
    zelvar::LibSimpleFileItem& item = *request->add_files();
    item.set_file_id(utf8(file->fid()));
    item.set_file_name(utf8(file->name()));
    item.set_parent_dirkey(bytes(file->pdirkey()));
  }
  core().modifyPOI(std::move(request), changing(status(std::move(block))));
}

void ZelvarSDK::fetchTagList(Block<ZelvarTagList, uint32_t> block) {
  core().fetchTagList(converting(std::move(block), tagsOf));
}

void ZelvarSDK::searchImageByFeature(
    const QString& feature, int pageNum,
    std::function<void(ZelvarFileList, bool, uint32_t, Error)> block) {
  const auto pageOf = [](const zelvar::SearchMsgRsp& page) {
    return std::tuple(modelsOf(page.pictures(), fileWithFileItem), page.finish_flag() != 0,
                      page.count());
  };
  core().searchImageByFeature(utf8(feature), pageNum, converting(std::move(block), pageOf));
}
