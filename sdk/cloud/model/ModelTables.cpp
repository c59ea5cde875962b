#include "sdk/cloud/model/ModelTable.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

using cloud::tableOf;
using Table = platform::RecordTable;

const Table& ZelvarModel::fields() {
  static const auto table = Table::of<ZelvarModel>("ZelvarModel", nullptr, {});
  return table;
}

// clang-format off
const Table& ShareAlbumComment::fields() { return tableOf<Self>(); }
const Table& ShareAlbumFeed::fields() { return tableOf<Self>(); }
const Table& ShareAlbumMessage::fields() { return tableOf<Self>(); }
const Table& ShareAlbumRecentOp::fields() { return tableOf<Self>(); }
const Table& ZelvarActivity::fields() { return tableOf<Self>(); }
const Table& ZelvarClipBoardItem::fields() { return tableOf<Self>(); }
const Table& ZelvarClipBoardMsg::fields() { return tableOf<Self>(); }
const Table& ZelvarCloudConfig::fields() { return tableOf<Self>(); }
const Table& ZelvarDir::fields() { return tableOf<Self>(); }
const Table& ZelvarEXIF::fields() { return tableOf<Self>(); }
const Table& ZelvarFeed::fields() { return tableOf<Self>(); }
const Table& ZelvarFeedDetail::fields() { return tableOf<Self>(); }
const Table& ZelvarFile::fields() { return tableOf<Self>(); }
const Table& ZelvarGPS::fields() { return tableOf<Self>(); }
const Table& ZelvarGroup::fields() { return tableOf<Self>(); }
const Table& ZelvarHtml::fields() { return tableOf<Self>(); }
const Table& ZelvarItem::fields() { return tableOf<Self>(); }
const Table& ZelvarMusicInfo::fields() { return tableOf<Self>(); }
const Table& ZelvarNote::fields() { return tableOf<Self>(); }
const Table& ZelvarNotePic::fields() { return tableOf<Self>(); }
const Table& ZelvarNoteRet::fields() { return tableOf<Self>(); }
const Table& ZelvarOrganization::fields() { return tableOf<Self>(); }
const Table& ZelvarPOI::fields() { return tableOf<Self>(); }
const Table& ZelvarRecycleDir::fields() { return tableOf<Self>(); }
const Table& ZelvarRecycleFile::fields() { return tableOf<Self>(); }
const Table& ZelvarReport39Item::fields() { return tableOf<Self>(); }
const Table& ZelvarReport40Item::fields() { return tableOf<Self>(); }
const Table& ZelvarReport41Item::fields() { return tableOf<Self>(); }
const Table& ZelvarReportMMItem::fields() { return tableOf<Self>(); }
const Table& ZelvarTag::fields() { return tableOf<Self>(); }
const Table& ZelvarUpdateInfo::fields() { return tableOf<Self>(); }
const Table& ZelvarUser::fields() { return tableOf<Self>(); }
const Table& ZelvarUserConfig::fields() { return tableOf<Self>(); }
const Table& ZelvarYellowBarActivity::fields() { return tableOf<Self>(); }
// clang-format on
