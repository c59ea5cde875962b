#pragma once

#include "sdk/chatapp/transport/GXMediaInternalMessage.h"

enum class GXCommand : uint64_t {
  none = 0,
  mediaMessage = 1010,
  textMessage = 1020,
  authRequest = 1030,
  showMessageResponse = 1070,
  getMessage = 2000,
  localizedShareResult = 2010,
  shareResult = 2020,
  authResult = 2030,
  launch = 2040,
};

struct GXAuthInternal {
  QString scope;
  QString state;
};

/// One request or response as the dictionary that travels on a pasteboard. What was read from one
/// is untrusted. A plain value.
class AppCommunicateData {
 public:
  /// Set these three before writing a request or response: they go into every record.
  QString conversationAccount;
  bool returnFromApp = false;
  int32_t result = 1;

  /// Travels beside the dictionary before system version 7, and inside it since.
  QByteArray fileData;
  int32_t scene = 0;
  QString openID;
  QString sdkVer;
  QString lang;
  QString country;

  AppCommunicateData() = default;
  explicit AppCommunicateData(const QVariantMap& propertList);

  GXCommand command() const { return command_; }
  const QVariantMap& propertList() const { return dictionary_; }

  /// False for what breaks a limit or does not travel as a record. The internal message is the
  /// content of the chat app's own show and launch requests.
  bool ReqToData(const GXReq& request, const GXMediaInternalMessage* internal = nullptr);
  bool RespToData(const GXResp& response);

  /// These give none when the command is another, or the content does not suit it.
  std::optional<GXReq> DataToReq() const;
  std::optional<GXResp> DataToResp() const;
  std::optional<GXMediaMessage> mediaMessage() const;
  std::optional<GXMediaInternalMessage> mediaInternalMessage() const;
  std::optional<GXAuthInternal> authRequest() const;
  std::optional<SendAuthResp> authResp() const;
  QString textMessage() const;

 private:
  void initCommonField(GXCommand command);
  bool MakeAuthRequest(const SendAuthReq& request);
  bool MakeState(const QString& state);
  /// A text or a media message, with its command.
  template <class Share>
  bool MakeShare(const Share& share);
  bool MakeTextMessage(const QString& text);
  bool MakeMediaMessage(const GXMediaMessage& message);
  void MakeMediaInternalMessage(const GXMediaInternalMessage& message);
  template <class Request>
  bool MakeChatAppRequest(GXCommand command, const Request& request,
                          const GXMediaInternalMessage* internal);

  template <class Request>
  Request withSender(Request request) const;
  GXMediaInternalMessage flatMessage() const;
  QString text(const char* key) const;
  void put(const char* key, const QString& value);

  GXCommand command_ = GXCommand::none;
  QVariantMap dictionary_;
};
