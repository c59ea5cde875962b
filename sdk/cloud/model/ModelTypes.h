#pragma once

#include <QList>
#include <memory>

// The names of all models, of a handle on each, and of their lists.

class ShareAlbumComment;
using ShareAlbumCommentPtr = std::shared_ptr<ShareAlbumComment>;
using ShareAlbumCommentList = QList<ShareAlbumCommentPtr>;

class ShareAlbumFeed;
using ShareAlbumFeedPtr = std::shared_ptr<ShareAlbumFeed>;
using ShareAlbumFeedList = QList<ShareAlbumFeedPtr>;

class ShareAlbumMessage;
using ShareAlbumMessagePtr = std::shared_ptr<ShareAlbumMessage>;
using ShareAlbumMessageList = QList<ShareAlbumMessagePtr>;

class ShareAlbumRecentOp;
using ShareAlbumRecentOpPtr = std::shared_ptr<ShareAlbumRecentOp>;

class ZelvarActivity;
using ZelvarActivityPtr = std::shared_ptr<ZelvarActivity>;

class ZelvarClipBoardItem;
using ZelvarClipBoardItemPtr = std::shared_ptr<ZelvarClipBoardItem>;
using ZelvarClipBoardItemList = QList<ZelvarClipBoardItemPtr>;

class ZelvarClipBoardMsg;
using ZelvarClipBoardMsgPtr = std::shared_ptr<ZelvarClipBoardMsg>;
using ZelvarClipBoardMsgList = QList<ZelvarClipBoardMsgPtr>;

class ZelvarCloudConfig;
using ZelvarCloudConfigPtr = std::shared_ptr<ZelvarCloudConfig>;

class ZelvarDir;
using ZelvarDirPtr = std::shared_ptr<ZelvarDir>;
using ZelvarDirList = QList<ZelvarDirPtr>;

class ZelvarEXIF;
using ZelvarEXIFPtr = std::shared_ptr<ZelvarEXIF>;
using ZelvarEXIFList = QList<ZelvarEXIFPtr>;

class ZelvarFeed;
using ZelvarFeedPtr = std::shared_ptr<ZelvarFeed>;
using ZelvarFeedList = QList<ZelvarFeedPtr>;

class ZelvarFeedDetail;
using ZelvarFeedDetailPtr = std::shared_ptr<ZelvarFeedDetail>;

class ZelvarFile;
using ZelvarFilePtr = std::shared_ptr<ZelvarFile>;
using ZelvarFileList = QList<ZelvarFilePtr>;

class ZelvarGPS;
using ZelvarGPSPtr = std::shared_ptr<ZelvarGPS>;
using ZelvarGPSList = QList<ZelvarGPSPtr>;

class ZelvarGroup;
using ZelvarGroupPtr = std::shared_ptr<ZelvarGroup>;
using ZelvarGroupList = QList<ZelvarGroupPtr>;

class ZelvarHtml;
using ZelvarHtmlPtr = std::shared_ptr<ZelvarHtml>;

class ZelvarItem;
using ZelvarItemPtr = std::shared_ptr<ZelvarItem>;
using ZelvarItemList = QList<ZelvarItemPtr>;

class ZelvarModel;
using ZelvarModelPtr = std::shared_ptr<ZelvarModel>;
using ZelvarModelList = QList<ZelvarModelPtr>;

class ZelvarMusicInfo;
using ZelvarMusicInfoPtr = std::shared_ptr<ZelvarMusicInfo>;

class ZelvarNote;
using ZelvarNotePtr = std::shared_ptr<ZelvarNote>;
using ZelvarNoteList = QList<ZelvarNotePtr>;

class ZelvarNotePic;
using ZelvarNotePicPtr = std::shared_ptr<ZelvarNotePic>;
using ZelvarNotePicList = QList<ZelvarNotePicPtr>;

class ZelvarNoteRet;
using ZelvarNoteRetPtr = std::shared_ptr<ZelvarNoteRet>;
using ZelvarNoteRetList = QList<ZelvarNoteRetPtr>;

class ZelvarOrganization;
using ZelvarOrganizationPtr = std::shared_ptr<ZelvarOrganization>;

class ZelvarPOI;
using ZelvarPOIPtr = std::shared_ptr<ZelvarPOI>;
using ZelvarPOIList = QList<ZelvarPOIPtr>;

class ZelvarRecycleDir;
using ZelvarRecycleDirPtr = std::shared_ptr<ZelvarRecycleDir>;
using ZelvarRecycleDirList = QList<ZelvarRecycleDirPtr>;

class ZelvarRecycleFile;
using ZelvarRecycleFilePtr = std::shared_ptr<ZelvarRecycleFile>;
using ZelvarRecycleFileList = QList<ZelvarRecycleFilePtr>;

class ZelvarReport39Item;
using ZelvarReport39ItemPtr = std::shared_ptr<ZelvarReport39Item>;

class ZelvarReport40Item;
using ZelvarReport40ItemPtr = std::shared_ptr<ZelvarReport40Item>;

class ZelvarReport41Item;
using ZelvarReport41ItemPtr = std::shared_ptr<ZelvarReport41Item>;

class ZelvarReportMMItem;
using ZelvarReportMMItemPtr = std::shared_ptr<ZelvarReportMMItem>;

class ZelvarTag;
using ZelvarTagPtr = std::shared_ptr<ZelvarTag>;
using ZelvarTagList = QList<ZelvarTagPtr>;

class ZelvarUpdateInfo;
using ZelvarUpdateInfoPtr = std::shared_ptr<ZelvarUpdateInfo>;

class ZelvarUser;
using ZelvarUserPtr = std::shared_ptr<ZelvarUser>;
using ZelvarUserList = QList<ZelvarUserPtr>;

class ZelvarUserConfig;
using ZelvarUserConfigPtr = std::shared_ptr<ZelvarUserConfig>;

class ZelvarYellowBarActivity;
using ZelvarYellowBarActivityPtr = std::shared_ptr<ZelvarYellowBarActivity>;
