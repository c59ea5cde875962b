#include "sdk/openplatform/messages/MarvaneMessageObj.h"

#include "platform/ui/view/Image.h"

using platform::field;
using platform::RecordTable;

namespace {

constexpr qsizetype kLargestField = 1 << 20;
constexpr qsizetype kLargestImage = 10 << 20;

bool fit(const auto&... values) {
  return ((values.size() <= kLargestField) && ...);
}

bool isImage(const QByteArray& data) {
  constexpr int kProbePixels = 16;
  return !ui::Image::decoded(data, kProbePixels).isNull();
}

template <class R, class... Fields>
RecordTable streamTable(const char* name, Fields... own) {
  return RecordTable::of<R>(
      name, &MarvaneBaseMessageObj::fields(),
      {field<&R::sUrl>("sUrl"), field<&R::sImagePreviewUrl>("sImagePreviewUrl"),
       field<&R::dataImagePreview>("dataImagePreview"), field<&R::sDescription>("description"),
       own...});
}

}  // namespace

bool MarvaneBaseMessageObj::isVaild() const {
  return fit(sName);
}

bool MarvaneTextMessageObjV1::isVaild() const {
  return fit(sName, sText);
}

bool MarvaneImageMessageObjV1::isVaild() const {
  if (!fit(sName, sUrl, dataThumbImage, sDescription)) return false;
  if (dataImage.size() > kLargestImage) return false;
  return nType == Source::url ? !sUrl.isEmpty() : nType != Source::data || isImage(dataImage);
}

bool MarvaneStreamMessageObj::isVaild() const {
  return fit(sName, sUrl, sImagePreviewUrl, dataImagePreview, sDescription);
}

bool MarvaneImageAndVideoMessageObjV1::isVaild() const {
  return fit(sName) && objImageMessage && objImageMessage->isVaild() && objVideoMessage &&
         objVideoMessage->isVaild();
}

void MarvaneImageAndVideoMessageObjV1::setDataImage(const QByteArray& data) {
  makeMissingParts();
  objImageMessage->dataImage = data;
  if (isImage(data)) objVideoMessage->sUrl.clear();
}

void MarvaneImageAndVideoMessageObjV1::setVideoUrl(const QString& url) {
  makeMissingParts();
  objVideoMessage->sUrl = url;
  if (!url.isEmpty()) objImageMessage->dataImage.clear();
}

void MarvaneImageAndVideoMessageObjV1::makeMissingParts() {
  if (!objImageMessage) objImageMessage = std::make_shared<MarvaneImageMessageObjV1>();
  if (!objVideoMessage) objVideoMessage = std::make_shared<MarvaneVideoMessageV1>();
}

const RecordTable& MarvaneBaseMessageObj::fields() {
  using R = MarvaneBaseMessageObj;
  static const auto table =
      RecordTable::of<R>("MarvaneBaseMessageObj", nullptr,
                         {field<&R::nVersion>("nVersion"), field<&R::sName>("sName"),
                          field<&R::dictExpandInfo>("dictExpandInfo")});
  return table;
}

const RecordTable& MarvaneTextMessageObjV1::fields() {
  using R = MarvaneTextMessageObjV1;
  static const auto table = RecordTable::of<R>(
      "MarvaneTextMessageObjV1", &MarvaneBaseMessageObj::fields(), {field<&R::sText>("sText")});
  return table;
}

const RecordTable& MarvaneImageMessageObjV1::fields() {
  using R = MarvaneImageMessageObjV1;
  static const auto table = RecordTable::of<R>(
      "MarvaneImageMessageObjV1", &MarvaneBaseMessageObj::fields(),
      {field<&R::nType>("nType"), field<&R::dataImage>("dataImage"),
       field<&R::dataThumbImage>("dataThumbImage"), field<&R::sUrl>("sUrl"),
       field<&R::sDescription>("description"), field<&R::imageWidth>("imageWidth"),
       field<&R::imageHeight>("imageHeight")});
  return table;
}

const RecordTable& MarvaneAudioMessageObjV1::fields() {
  static const auto table = streamTable<MarvaneAudioMessageObjV1>("MarvaneAudioMessageObjV1");
  return table;
}

const RecordTable& MarvaneVideoMessageV1::fields() {
  using R = MarvaneVideoMessageV1;
  static const auto table = streamTable<R>("MarvaneVideoMessageV1", field<&R::nType>("nType"));
  return table;
}

const RecordTable& MarvaneImageAndVideoMessageObjV1::fields() {
  using R = MarvaneImageAndVideoMessageObjV1;
  static const auto table = RecordTable::of<R>(
      "MarvaneImageAndVideoMessageObjV1", &MarvaneBaseMessageObj::fields(),
      {field<&R::objImageMessage>("imageMessage"), field<&R::objVideoMessage>("videoMessage")});
  return table;
}
