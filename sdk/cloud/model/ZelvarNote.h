#pragma once

#include <QVariantMap>

#include "sdk/cloud/model/ZelvarHtml.h"

/// A note: written as HTML, or collected from the web. Any thread.
class ZelvarNote : public ZelvarFile {
  ZELVAR_MODEL(ZelvarNote, ZelvarFile);
  /// The kinds that the app tells apart; there are others.
  enum NoteType : int64_t { article = 1, richText = 2 };
  ZelvarNote() { setType(note); }

  ZELVAR_FIELD(int64_t, noteType, setNoteType);  // 0 to 4
  ZELVAR_FIELD(QString, noteSummary, setNoteSummary);
  ZELVAR_FIELD(bool, deleted, setDeleted);
  /// The service knows the text by its change time, mtime(). Until the phone has heard of that,
  /// they know it by the edit that it comes from, and when that was saved.
  ZELVAR_FIELD(QString, editId, setEditId);
  ZELVAR_FIELD(uint64_t, saveTime, setSaveTime);
  /// The unsent texts that this edit goes on from: by their edits, when they were saved.
  ZELVAR_FIELD(QVariantMap, earlierEdits, setEarlierEdits);

  // A collected article.
  ZELVAR_FIELD(QString, noteRawUrl, setNoteRawUrl);
  ZELVAR_FIELD(QString, noteArtcileTitle, setNoteArtcileTitle);
  ZELVAR_FIELD(ZelvarHtmlPtr, noteArtcileComment, setNoteArtcileComment);
  ZELVAR_FIELD(QString, noteArtcileUrl, setNoteArtcileUrl);
  ZELVAR_FIELD(QString, notePicStoreUrl, setNotePicStoreUrl);
  ZELVAR_FIELD(QString, noteThumbId, setNoteThumbId);
  ZELVAR_FIELD(QString, noteTextContent, setNoteTextContent);

  ZELVAR_FIELD(ZelvarHtmlPtr, htmlText, setHtmlText);

  /// The small form of the thumbnail; null while there is none. Made once.
  QString realThumbUrl() const;
  ZELVAR_FIELD_AS("_realThumbUrl", QString, storedThumbUrl, setRealThumbUrl);
  QString thumbURLWithSize(int64_t size) const;
  /// The name of its thumbnail in the phone's caches.
  QString downloadKey() const;
};

/// What came of one note of a batch.
class ZelvarNoteRet : public ZelvarModel {
  ZELVAR_MODEL(ZelvarNoteRet, ZelvarModel);
  ZELVAR_FIELD(QString, noteID, setNoteID);
  ZELVAR_FIELD(int64_t, retCode, setRetCode);
};
