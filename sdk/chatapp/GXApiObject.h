#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <variant>

// What an app exchanges with the Gabblo chat app. Plain values: a null field is absent.

namespace ui {
class Image;
}

// ---- Media.

struct GXImageObject {
  QByteArray imageData;
  QString imageUrl;
};

struct GXMusicObject {
  QString musicUrl;
  QString musicLowBandUrl;
  QString musicDataUrl;
  QString musicLowBandDataUrl;
};

struct GXVideoObject {
  QString videoUrl;
  QString videoLowBandUrl;
};

struct GXWebpageObject {
  QString webpageUrl;
};

struct GXFileObject {
  QString fileExtension;
  QByteArray fileData;
};

struct GXAppExtendObject {
  QString url;
  QString extInfo;
  QByteArray fileData;
};

struct GXEmoticonObject {
  QByteArray emoticonData;
};

using GXMediaObject =
    std::variant<std::monostate, GXImageObject, GXMusicObject, GXVideoObject, GXWebpageObject,
                 GXFileObject, GXAppExtendObject, GXEmoticonObject>;

struct GXMediaMessage {
  /// With more of any, the message is refused.
  static constexpr qsizetype kLongestTitle = 512;
  static constexpr qsizetype kLongestDescription = 1024;
  static constexpr qsizetype kLargestThumb = 32'768;

  QString title;
  QString description;
  /// A picture file.
  QByteArray thumbData;
  QString mediaTagName;
  GXMediaObject mediaObject;
  QString messageExt;
  QString messageAction;

  /// Stores it as JPEG, as coarse as the limit demands. A null image changes nothing.
  void setThumbImage(const ui::Image& image);
};

struct GXCardItem {
  QString cardId;
  QString extMsg;
  /// In a response: whether the card was added.
  uint32_t cardState = 0;
};

// ---- Requests to the chat app.

struct BaseReq {
  int type = 0;
  QString openID;
};

enum GXScene { GXSceneSession = 0, GXSceneTimeline = 1 };

struct SendMessageToGXReq : BaseReq {
  QString text;
  GXMediaMessage message;
  /// The text is shared in place of the message.
  bool bText = false;
  int scene = GXSceneSession;
};

struct SendAuthReq : BaseReq {
  QString scope;
  /// Comes back in the response.
  QString state;
};

struct JumpToBizProfileReq : BaseReq {
  QString username;
  QString extMsg;
  int profileType = 0;
};

struct JumpToBizWebviewReq : BaseReq {
  int webType = 0;
  QString tousrname;
  QString extMsg;
};

struct AddCardToGXCardPackageReq : BaseReq {
  QList<GXCardItem> cardAry;
};

// ---- Requests from the chat app.

struct GetMessageFromGXReq : BaseReq {
  QString lang;
  QString country;
};

struct ShowMessageFromGXReq : BaseReq {
  GXMediaMessage message;
  QString lang;
  QString country;
};

struct LaunchFromGXReq : BaseReq {
  GXMediaMessage message;
  QString lang;
  QString country;
};

using GXReq = std::variant<SendMessageToGXReq, SendAuthReq, JumpToBizProfileReq,
                           JumpToBizWebviewReq, AddCardToGXCardPackageReq, GetMessageFromGXReq,
                           ShowMessageFromGXReq, LaunchFromGXReq>;

// ---- Responses.

/// The chat app's other codes are passed through.
enum GXErrCode {
  GXSuccess = 0,
  GXErrCodeCommon = -1,
  GXErrCodeUserCancel = -2,
  GXErrCodeAuthDeny = -4,
};

struct BaseResp {
  int errCode = GXSuccess;
  QString errStr;
  int type = 0;
};

struct SendMessageToGXResp : BaseResp {
  QString lang;
  QString country;
};

struct SendAuthResp : BaseResp {
  QString code;
  QString state;
  QString lang;
  QString country;
};

struct AddCardToGXCardPackageResp : BaseResp {
  QList<GXCardItem> cardAry;
};

struct GetMessageFromGXResp : BaseResp {
  QString text;
  GXMediaMessage message;
  bool bText = false;
};

struct ShowMessageFromGXResp : BaseResp {};

using GXResp = std::variant<SendMessageToGXResp, SendAuthResp, AddCardToGXCardPackageResp,
                            GetMessageFromGXResp, ShowMessageFromGXResp>;

/// Receives what comes from the chat app or its web pages, on the main thread. Any app can send
/// these: a response may answer no request of ours.
class GXApiDelegate {
 public:
  virtual ~GXApiDelegate() = default;
  virtual void onReq(const GXReq&) {}
  virtual void onResp(const GXResp&) {}
};
