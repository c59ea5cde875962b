#include "sdk/chatapp/transport/AppCommunicateData.h"

#include "platform/foundation/text/Text.h"
#include "platform/ui/view/Image.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"

namespace {

constexpr qsizetype kLongestText = 10'240;
constexpr qsizetype kLongestScope = 1024;
constexpr qsizetype kLongestState = 1024;
constexpr int kThumbProbePixels = 64;

/// Numbers travel as decimal texts.
int64_t numberIn(const QVariantMap& record, const char* key) {
  return platform::integerValue(record.value(key).toString());
}

template <class Response>
Response withErrCode(Response response, int errCode) {
  response.errCode = errCode;
  return response;
}

}  // namespace

AppCommunicateData::AppCommunicateData(const QVariantMap& propertList) : result(0) {
  if (!propertList.contains("command")) return;
  dictionary_ = propertList;
  command_ = static_cast<GXCommand>(numberIn(dictionary_, "command"));
  conversationAccount = text("account");
  returnFromApp = text("returnFromApp") == "1";
  result = static_cast<int32_t>(numberIn(dictionary_, "result"));
  scene = static_cast<int32_t>(numberIn(dictionary_, "scene"));
  openID = text("openID");
  sdkVer = text("sdkver");
  lang = text("language");
  country = text("country");
}

// ---- Writing.

bool AppCommunicateData::ReqToData(const GXReq& request, const GXMediaInternalMessage* internal) {
  if (const auto* auth = std::get_if<SendAuthReq>(&request)) return MakeAuthRequest(*auth);
  if (const auto* share = std::get_if<SendMessageToGXReq>(&request)) {
    const bool isWritten = MakeShare(*share);
    put("scene", QString::number(share->scene));
    put("openID", share->openID);
    return isWritten;
  }
  if (const auto* get = std::get_if<GetMessageFromGXReq>(&request)) {
    return MakeChatAppRequest(GXCommand::getMessage, *get, nullptr);
  }
  if (const auto* show = std::get_if<ShowMessageFromGXReq>(&request)) {
    return MakeChatAppRequest(GXCommand::mediaMessage, *show, internal);
  }
  const auto* launch = std::get_if<LaunchFromGXReq>(&request);
  return launch && MakeChatAppRequest(GXCommand::launch, *launch, internal);
}

bool AppCommunicateData::RespToData(const GXResp& response) {
  if (const auto* auth = std::get_if<SendAuthResp>(&response)) {
    initCommonField(GXCommand::authResult);
    return MakeState(auth->state);
  }
  if (const auto* content = std::get_if<GetMessageFromGXResp>(&response)) {
    return MakeShare(*content);
  }
  if (std::holds_alternative<ShowMessageFromGXResp>(response)) {
    initCommonField(GXCommand::showMessageResponse);
    return true;
  }
  const auto* shared = std::get_if<SendMessageToGXResp>(&response);
  if (!shared) return false;
  initCommonField(GXCommand::shareResult);
  put("language", shared->lang);
  put("country", shared->country);
  return true;
}

void AppCommunicateData::initCommonField(GXCommand command) {
  command_ = command;
  dictionary_ = {{"command", QString::number(static_cast<uint64_t>(command))},
                 {"returnFromApp", returnFromApp ? "1" : "0"},
                 {"result", QString::number(result)},
                 {"sdkver", GabbloApiUtil::kApiVersion}};
  put("account", conversationAccount);
}

bool AppCommunicateData::MakeAuthRequest(const SendAuthReq& request) {
  initCommonField(GXCommand::authRequest);
  put("scope", request.scope);
  return !request.scope.isNull() && request.scope.size() <= kLongestScope &&
         MakeState(request.state);
}

bool AppCommunicateData::MakeState(const QString& state) {
  put("state", state);
  return state.size() <= kLongestState;
}

template <class Share>
bool AppCommunicateData::MakeShare(const Share& share) {
  initCommonField(share.bText ? GXCommand::textMessage : GXCommand::mediaMessage);
  return share.bText ? MakeTextMessage(share.text) : MakeMediaMessage(share.message);
}

bool AppCommunicateData::MakeTextMessage(const QString& text) {
  put("title", text);
  return !text.isEmpty() && text.size() <= kLongestText;
}

bool AppCommunicateData::MakeMediaMessage(const GXMediaMessage& message) {
  const auto flat = GXMediaInternalMessage::of(message);
  if (!flat.isValid()) return false;
  if (!flat.thumbData.isNull() && !ui::Image::decoded(flat.thumbData, kThumbProbePixels)) {
    return false;
  }
  MakeMediaInternalMessage(flat);
  return true;
}

void AppCommunicateData::MakeMediaInternalMessage(const GXMediaInternalMessage& message) {
  message.write(dictionary_);
  if (GabbloApiUtil::isiOS7plus()) {
    chatapp::putIfSet(dictionary_, "fileData", message.fileData);
  } else {
    fileData = message.fileData;
  }
}

template <class Request>
bool AppCommunicateData::MakeChatAppRequest(GXCommand command, const Request& request,
                                            const GXMediaInternalMessage* internal) {
  initCommonField(command);
  if (internal) MakeMediaInternalMessage(*internal);
  put("openID", request.openID);
  put("language", request.lang);
  put("country", request.country);
  return true;
}

void AppCommunicateData::put(const char* key, const QString& value) {
  chatapp::putIfSet(dictionary_, key, value);
}

// ---- Reading.

template <class Request>
Request AppCommunicateData::withSender(Request request) const {
  request.openID = openID;
  request.lang = lang;
  request.country = country;
  return request;
}

std::optional<GXReq> AppCommunicateData::DataToReq() const {
  if (command_ == GXCommand::getMessage) return withSender(GetMessageFromGXReq{});
  const auto message = mediaMessage();
  if (!message) return std::nullopt;
  if (command_ == GXCommand::launch) return withSender(LaunchFromGXReq{.message = *message});
  if (!std::holds_alternative<GXAppExtendObject>(message->mediaObject)) return std::nullopt;
  return withSender(ShowMessageFromGXReq{.message = *message});
}

std::optional<GXResp> AppCommunicateData::DataToResp() const {
  switch (command_) {
    case GXCommand::authResult:
      return withErrCode(SendAuthResp{}, result);
    case GXCommand::shareResult:
      return withErrCode(SendMessageToGXResp{}, result);
    case GXCommand::localizedShareResult:
      return withErrCode(SendMessageToGXResp{.lang = lang, .country = country}, result);
    default:
      return std::nullopt;
  }
}

std::optional<GXMediaMessage> AppCommunicateData::mediaMessage() const {
  if (command_ == GXCommand::mediaMessage) return flatMessage().toMessage();
  if (command_ != GXCommand::launch) return std::nullopt;
  return GXMediaMessage{.messageExt = text("messageExt"), .messageAction = text("messageAction")};
}

std::optional<GXMediaInternalMessage> AppCommunicateData::mediaInternalMessage() const {
  if (command_ != GXCommand::mediaMessage || !dictionary_.contains("objectType")) {
    return std::nullopt;
  }
  const GXMediaInternalMessage flat = flatMessage();
  return flat.isValid() ? std::optional(flat) : std::nullopt;
}

std::optional<GXAuthInternal> AppCommunicateData::authRequest() const {
  const QString scope = text("scope");
  if (!authResp() || scope.isNull() || scope.size() > kLongestScope) return std::nullopt;
  return GXAuthInternal{scope, text("state")};
}

std::optional<SendAuthResp> AppCommunicateData::authResp() const {
  const QString state = text("state");
  if (command_ != GXCommand::authRequest || state.size() > kLongestState) return std::nullopt;
  return SendAuthResp{.state = state};
}

QString AppCommunicateData::textMessage() const {
  const QString title = text("title");
  return command_ == GXCommand::textMessage && title.size() <= kLongestText ? title : QString();
}

GXMediaInternalMessage AppCommunicateData::flatMessage() const {
  auto flat = GXMediaInternalMessage::read(dictionary_);
  flat.fileData = fileData;
  return flat;
}

QString AppCommunicateData::text(const char* key) const {
  return chatapp::valueIn<QString>(dictionary_, key);
}
