#include "sdk/cloud/facade/tests/Scripted.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/place.pb.h"

namespace {

using namespace zelvar;

/// Responses about notes and albums that our own service never gives.
using OddSharingResponses = Scripted;

TEST_F(OddSharingResponses, MoreEntriesThanPicturesAreIgnored) {
  service->on<NotePreUploadMsgReq, NotePreUploadMsgRsp>(14007, [](auto&, auto& response) {
    for (const char* url : {"first", "surplus"}) response.add_pics()->set_pic_url(url);
    return 0;
  });
  EXPECT_EQ(ask(&ZelvarSDK::checkUploadNote, ZelvarNotePicList{std::make_shared<ZelvarNotePic>()}),
            "[first] ok");
}

TEST_F(OddSharingResponses, AnAlbumDownloadWithoutAnAddressFails) {
  EXPECT_EQ(
      ask(&ZelvarSDK::downloadShareAlbumFile, std::make_shared<ZelvarFile>(), 1, QByteArray(), 0),
      "- E-5");
}

TEST_F(OddSharingResponses, PositionsWithoutAPlaceAreLeftOut) {
  service->on<GetPoiInfoByLongLatMsgReq, GetPoiInfoByLongLatMsgRsp>(
      243600, [](auto&, auto& response) {
        response.add_pois();
        PoiInfoMsg& known = *response.add_pois();
        for (const char* name : {"near", "far"}) known.add_addrs()->set_name(name);
        return 0;
      });
  EXPECT_EQ(ask(&ZelvarSDK::fetchShareAlbumPOI, ZelvarGPSList()), "[near] ok");
}

}  // namespace
