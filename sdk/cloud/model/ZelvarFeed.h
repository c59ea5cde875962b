#pragma once

#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarNote.h"

/// The items of a feed entry. Any thread.
class ZelvarFeedDetail : public ZelvarModel {
  ZELVAR_MODEL(ZelvarFeedDetail, ZelvarModel);
  ZELVAR_FIELD(ZelvarDirList, dirList, setDirList);
  ZELVAR_FIELD(ZelvarFileList, fileList, setFileList);
  ZELVAR_FIELD(ZelvarNoteList, noteList, setNoteList);
};

/// One entry of the user's recent activity. Times are milliseconds since 1970. Any thread.
class ZelvarFeed : public ZelvarModel {
  ZELVAR_MODEL(ZelvarFeed, ZelvarModel);
  ZELVAR_FIELD(QString, feedID, setFeedID);
  ZELVAR_FIELD(QString, type, setType);
  ZELVAR_FIELD(uint64_t, ctime, setCtime);
  ZELVAR_FIELD(uint64_t, mtime, setMtime);
  ZELVAR_FIELD(QString, source, setSource);
  ZELVAR_FIELD(QString, desc, setDesc);
  ZELVAR_FIELD(uint32_t, fileTotalNum, setFileTotalNum);
  ZELVAR_FIELD(uint32_t, dirTotalNum, setDirTotalNum);
  ZELVAR_FIELD(uint32_t, noteTotalNum, setNoteTotalNum);
  ZELVAR_FIELD(ZelvarFeedDetailPtr, feedDetail, setFeedDetail);
};
