#include "sdk/openplatform/share/ShareChecks.h"

#include "platform/foundation/text/Text.h"
#include "sdk/openplatform/share/KXApiLog.h"

namespace openplatform {
namespace {

constexpr qsizetype kLongestText = 1536;
constexpr qsizetype kLongestUrl = 1024;
constexpr qsizetype kLargestPreview = 1 << 20;
constexpr qsizetype kLargestData = 5 << 20;

struct Rule {
  bool isBroken;
  /// Null for a refusal without a log line.
  QString complaint = {};
};

bool passes(std::initializer_list<Rule> rules) {
  const auto broken = std::ranges::find_if(rules, &Rule::isBroken);
  if (broken == rules.end()) return true;
  if (!broken->complaint.isNull()) KXApiLog("param error: " + broken->complaint);
  return false;
}

Rule previewRule(const QByteArray& preview) {
  return {preview.size() > kLargestPreview, "preview image data is too big"};
}

bool checkCaption(const KXApiObject& object, KXApiMessage::Type type) {
  const qsizetype title = object.title.size();
  const qsizetype description = object.description.size();
  if (type == KXApiMessage::Type::shareToGroupTribe) {
    return title >= 4 && title <= 25 && description >= 10 && description <= 700;
  }
  return passes({{title > KXApiObject::kLongestTitle, "title is too long"},
                 {description > KXApiObject::kLongestDescription, "description is too long"}});
}

bool checkData(const KXApiExtendObject& object) {
  const QString what = object.isExactly<KXApiExtendObject>() ? "data" : "image data";
  const auto* const tribe = object.as<KXApiGroupTribeImageObject>();
  return passes({{!tribe && object.data.isEmpty(), what + " is nil"},
                 {object.data.size() > kLargestData, what + " is too big"},
                 previewRule(object.previewImageData),
                 {tribe && !tribe->bid.isNull() && platform::integerValue(tribe->bid) < 1}});
}

bool checkLink(const KXApiURLObject& link) {
  return passes({previewRule(link.previewImageData),
                 {link.title.isEmpty() && link.cflag != KXApiObject::kToFavourites, "title is nil"},
                 {!link.url.isValid(), "url is nil"},
                 {link.url.text().size() > kLongestUrl, "url is too long"}});
}

bool checkCommonContent(const KXApiCommonContentObject& content) {
  const QStringList& texts = content.textArray;
  const QByteArrayList& pictures = content.pictureDataArray;
  return passes({{content.previewImageData.isEmpty() || (texts.isEmpty() && pictures.isEmpty()),
                  "image data is nil"},
                 previewRule(content.previewImageData),
                 {texts.size() > 1 || texts.value(0).size() > kLongestText},
                 {pictures.size() > 1 || pictures.value(0).size() > kLargestData}});
}

bool checkContent(const KXApiObject& object) {
  if (const auto* data = object.as<KXApiExtendObject>()) return checkData(*data);
  if (const auto* link = object.as<KXApiURLObject>()) return checkLink(*link);
  if (const auto* content = object.as<KXApiCommonContentObject>()) {
    return checkCommonContent(*content);
  }
  const auto* const text = object.as<KXApiTextObject>();
  const auto* const webImage = object.as<KXApiWebImageObject>();
  const auto* const chat = object.as<KXApiWPAObject>();
  const auto* const group = object.as<KXApiGroupChatObject>();
  const auto* const addFriend = object.as<KXApiAddFriendObject>();
  return passes({{text && text->text.isEmpty(), "text is nil"},
                 {text && text->text.size() > kLongestText, "text is too long"},
                 {webImage && !webImage->previewImageURL.isValid(), "preview image url is nil"},
                 {chat && chat->uin.isEmpty(), "uin is nil"},
                 {group && group->groupID.isEmpty(), "groupID is nil"},
                 {addFriend && addFriend->openID.isEmpty(), "openID is nil"}});
}

}  // namespace

bool checkMessage(const KXApiMessage& message) {
  return passes({{!message.object, "object is nil"}}) &&
         checkCaption(*message.object, message.type) && checkContent(*message.object);
}

}  // namespace openplatform
