#pragma once

#include "sdk/cloud/model/ZelvarFile.h"

/// A picture of a note. Any thread.
class ZelvarNotePic : public ZelvarModel {
  ZELVAR_MODEL(ZelvarNotePic, ZelvarModel);
  enum PicType : int64_t { fromPhone = 1, fromWeb = 2 };
  ZELVAR_FIELD(int64_t, picType, setPicType);
  ZELVAR_FIELD(QByteArray, picMd5, setPicMd5);
  ZELVAR_FIELD(uint32_t, picSize, setPicSize);
  ZELVAR_FIELD(uint32_t, picWidth, setPicWidth);
  ZELVAR_FIELD(uint32_t, picHeigth, setPicHeigth);
  ZELVAR_FIELD(QString, picRawUrl, setPicRawUrl);  // its source
  ZELVAR_FIELD(int64_t, fastFlag, setFastFlag);    // not 0: the service holds it already
  ZELVAR_FIELD(QString, localPath, setLocalPath);
  ZELVAR_FIELD(QString, picId, setPicId);
  ZELVAR_FIELD(QString, picUrl, setPicUrl);
};

/// The body of a note, or the user's comment on a collected article. Any thread.
class ZelvarHtml : public ZelvarModel {
  ZELVAR_MODEL(ZelvarHtml, ZelvarModel);
  ZELVAR_FIELD(QString, noteHtmlContent, setNoteHtmlContent);
  ZELVAR_FIELD(ZelvarNotePicList, notePics, setNotePics);
  ZELVAR_FIELD(ZelvarFileList, noteFiles, setNoteFiles);
};
