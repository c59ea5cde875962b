#pragma once

#include <QByteArrayList>
#include <QVariantMap>
#include <memory>
#include <typeinfo>

#include "platform/foundation/text/Url.h"

// What an app can share into the messenger. Plain data; a null text or null bytes are absent.

struct KXApiObject {
  static constexpr qsizetype kLongestTitle = 128;
  static constexpr qsizetype kLongestDescription = 512;
  /// Values of `cflag`.
  static constexpr uint64_t kToFavourites = 8;
  static constexpr uint64_t kToDataLine = 16;

  virtual ~KXApiObject() = default;

  QString title;
  QString description;
  uint64_t cflag = 0;

  /// Null unless it is a T or derives from it.
  template <class T>
  const T* as() const {
    return dynamic_cast<const T*>(this);
  }
  template <class... Kinds>
  bool isExactly() const {
    return ((typeid(*this) == typeid(Kinds)) || ...);
  }
};
using KXApiObjectPtr = std::shared_ptr<KXApiObject>;

struct KXApiTextObject : KXApiObject {
  QString text;
};

struct KXApiExtendObject : KXApiObject {
  QByteArray data;
  QByteArray previewImageData;
  QByteArrayList imageDataArray;
};

struct KXApiImageObject : KXApiExtendObject {};

struct KXApiGroupTribeImageObject : KXApiImageObject {
  /// The tribe's number and name.
  QString bid;
  QString bname;
};

struct KXApiFileObject : KXApiExtendObject {
  QString fileName;
};

struct KXApiWebImageObject : KXApiObject {
  platform::Url previewImageURL;
};

/// How a share ended: `error` is "0" when it was sent and "-4" when the user gave up.
struct KXApiResultObject : KXApiObject {
  QString error;
  QString errorDescription;
  QString extendInfo;
};

struct KXApiURLObject : KXApiObject {
  enum class Target { url, audio, video, news };
  explicit KXApiURLObject(Target target = Target::url) : targetContentType(target) {}

  Target targetContentType;
  platform::Url url;
  QByteArray previewImageData;
  /// Fetched before the share when there is no data.
  platform::Url previewImageURL;
  /// The stream itself, of audio and video.
  platform::Url flashURL;
};

struct KXApiAudioObject : KXApiURLObject {
  KXApiAudioObject() : KXApiURLObject(Target::audio) {}
};

struct KXApiVideoObject : KXApiURLObject {
  KXApiVideoObject() : KXApiURLObject(Target::video) {}
};

struct KXApiNewsObject : KXApiURLObject {
  KXApiNewsObject() : KXApiURLObject(Target::news) {}
};

struct KXApiCommonContentObject : KXApiObject {
  uint32_t layoutType = 0;
  QByteArray previewImageData;
  QStringList textArray;
  QByteArrayList pictureDataArray;

  QVariantMap toDictionary() const;
  /// Null when it has neither texts nor pictures.
  static KXApiObjectPtr objectWithDictionary(const QVariantMap& dictionary);
};

/// Opens the chat with a KX number.
struct KXApiWPAObject : KXApiObject {
  QString uin;
};

struct KXApiGroupChatObject : KXApiObject {
  QString groupID;
};

struct KXApiAddFriendObject : KXApiObject {
  QString openID;
  QString subID;
  QString remark;
};

struct KXApiGameConsortiumBindingGroupObject : KXApiObject {
  QString signature;
  QString unionid;
  QString zoneID;
  QString appDisplayName;
};
