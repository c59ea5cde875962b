#pragma once

#include "platform/foundation/records/Record.h"

// What the messenger and the social space send with a request of the older app-to-app protocol.

struct MarvaneBaseMessageObj : platform::Record {
  enum class Kind { text, image, audio, video, imageAndVideo };
  explicit MarvaneBaseMessageObj(Kind kind = Kind::text) : nVersion(kind) {}

  Kind nVersion;
  QString sName;
  QVariantMap dictExpandInfo;

  /// Within the limits of the protocol.
  virtual bool isVaild() const;
  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

struct MarvaneTextMessageObjV1 : MarvaneBaseMessageObj {
  QString sText;

  bool isVaild() const override;
  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

struct MarvaneImageMessageObjV1 : MarvaneBaseMessageObj {
  enum class Source { any, url, data };
  MarvaneImageMessageObjV1() : MarvaneBaseMessageObj(Kind::image) {}

  Source nType = Source::any;
  QByteArray dataImage;
  QByteArray dataThumbImage;
  QString sUrl;
  QString sDescription;
  float imageWidth = 0;
  float imageHeight = 0;

  bool isVaild() const override;
  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// What audio and video have in common.
struct MarvaneStreamMessageObj : MarvaneBaseMessageObj {
  using MarvaneBaseMessageObj::MarvaneBaseMessageObj;

  QString sUrl;
  QString sImagePreviewUrl;
  QByteArray dataImagePreview;
  QString sDescription;

  bool isVaild() const override;
};

struct MarvaneAudioMessageObjV1 : MarvaneStreamMessageObj {
  MarvaneAudioMessageObjV1() : MarvaneStreamMessageObj(Kind::audio) {}

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

struct MarvaneVideoMessageV1 : MarvaneStreamMessageObj {
  MarvaneVideoMessageV1() : MarvaneStreamMessageObj(Kind::video) {}

  int64_t nType = 0;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// Holds an image or a video, never both.
struct MarvaneImageAndVideoMessageObjV1 : MarvaneBaseMessageObj {
  MarvaneImageAndVideoMessageObjV1() : MarvaneBaseMessageObj(Kind::imageAndVideo) {}

  std::shared_ptr<MarvaneImageMessageObjV1> objImageMessage;
  std::shared_ptr<MarvaneVideoMessageV1> objVideoMessage;

  /// Data that is an image clears the video, an address that is not empty the image.
  void setDataImage(const QByteArray& data);
  void setVideoUrl(const QString& url);

  bool isVaild() const override;
  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  void makeMissingParts();
};
