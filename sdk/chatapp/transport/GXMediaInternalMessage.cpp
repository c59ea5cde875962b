#include "sdk/chatapp/transport/GXMediaInternalMessage.h"

#include "platform/foundation/text/Text.h"

namespace {

using Flat = GXMediaInternalMessage;

constexpr qsizetype kLargestFile = 10 << 20;

constexpr struct {
  const char* key;
  QString Flat::*member;
  qsizetype longest;
} kTexts[] = {
    {"title", &Flat::title, GXMediaMessage::kLongestTitle},
    {"description", &Flat::description, GXMediaMessage::kLongestDescription},
    {"mediaTagName", &Flat::mediaTagName, 64},
    {"messageExt", &Flat::messageExt, 2048},
    {"messageAction", &Flat::messageAction, 2048},
    {"mediaUrl", &Flat::mediaUrl, 10'240},
    {"mediaLowBandUrl", &Flat::mediaLowBandUrl, 10'240},
    {"mediaDataUrl", &Flat::mediaDataUrl, 10'240},
    {"mediaLowBandDataUrl", &Flat::mediaLowBandDataUrl, 10'240},
    {"extInfo", &Flat::extInfo, 2048},
    {"fileExt", &Flat::fileExt, 64},
};

/// Calls `pair` with each field of the message and the flat field in which it travels.
template <class Pair>
void pairFields(GXMediaMessage& message, Flat& flat, Pair pair) {
  pair(message.title, flat.title);
  pair(message.description, flat.description);
  pair(message.thumbData, flat.thumbData);
  pair(message.mediaTagName, flat.mediaTagName);
  pair(message.messageExt, flat.messageExt);
  pair(message.messageAction, flat.messageAction);
  GXMediaObject* const object = &message.mediaObject;
  if (auto* image = std::get_if<GXImageObject>(object)) {
    pair(image->imageUrl, flat.mediaUrl);
    pair(image->imageData, flat.fileData);
  } else if (auto* music = std::get_if<GXMusicObject>(object)) {
    pair(music->musicUrl, flat.mediaUrl);
    pair(music->musicLowBandUrl, flat.mediaLowBandUrl);
    pair(music->musicDataUrl, flat.mediaDataUrl);
    pair(music->musicLowBandDataUrl, flat.mediaLowBandDataUrl);
  } else if (auto* video = std::get_if<GXVideoObject>(object)) {
    pair(video->videoUrl, flat.mediaUrl);
    pair(video->videoLowBandUrl, flat.mediaLowBandUrl);
  } else if (auto* page = std::get_if<GXWebpageObject>(object)) {
    pair(page->webpageUrl, flat.mediaUrl);
  } else if (auto* file = std::get_if<GXFileObject>(object)) {
    pair(file->fileExtension, flat.fileExt);
    pair(file->fileData, flat.fileData);
  } else if (auto* extension = std::get_if<GXAppExtendObject>(object)) {
    pair(extension->url, flat.mediaUrl);
    pair(extension->extInfo, flat.extInfo);
    pair(extension->fileData, flat.fileData);
  } else if (auto* emoticon = std::get_if<GXEmoticonObject>(object)) {
    pair(emoticon->emoticonData, flat.fileData);
  }
}

template <size_t index = 1>
GXMediaObject emptyObject(uint64_t type) {
  if constexpr (index == std::variant_size_v<GXMediaObject>) {
    return {};
  } else {
    return type == index + 1 ? GXMediaObject(std::in_place_index<index>)
                             : emptyObject<index + 1>(type);
  }
}

}  // namespace

Flat GXMediaInternalMessage::of(const GXMediaMessage& message) {
  Flat flat{.objectType = message.mediaObject.index() + 1};
  GXMediaMessage source = message;
  pairFields(source, flat, [](const auto& field, auto& flatField) { flatField = field; });
  return flat;
}

std::optional<GXMediaMessage> GXMediaInternalMessage::toMessage() const {
  GXMediaMessage message{.mediaObject = emptyObject(objectType)};
  if (std::holds_alternative<std::monostate>(message.mediaObject)) return std::nullopt;
  Flat source = *this;
  pairFields(message, source, [](auto& field, const auto& flatField) { field = flatField; });
  return message;
}

Flat GXMediaInternalMessage::read(const QVariantMap& record) {
  Flat flat;
  for (const auto& text : kTexts) flat.*text.member = chatapp::valueIn<QString>(record, text.key);
  flat.thumbData = chatapp::valueIn<QByteArray>(record, "thumbData");
  flat.objectType =
      static_cast<uint64_t>(platform::integerValue(record.value("objectType").toString()));
  return flat;
}

void GXMediaInternalMessage::write(QVariantMap& record) const {
  for (const auto& text : kTexts) chatapp::putIfSet(record, text.key, this->*text.member);
  chatapp::putIfSet(record, "thumbData", thumbData);
  record["objectType"] = QString::number(objectType);
}

bool GXMediaInternalMessage::isValid() const {
  if (mediaUrl.isNull() && fileData.isNull() && extInfo.isNull()) return false;
  return thumbData.size() <= GXMediaMessage::kLargestThumb && fileData.size() <= kLargestFile &&
         std::ranges::all_of(kTexts, [this](const auto& text) {
           return (this->*text.member).size() <= text.longest;
         });
}
