#include "sdk/openplatform/objects/KXApiMessage.h"

#include "platform/foundation/records/Archive.h"

using platform::Archive;
using platform::field;
using platform::RecordTable;

namespace {

struct StoredMessage : platform::Record {
  int version = 1;
  KXApiMessage::Type type{};
  QByteArray object;

  static const RecordTable& fields() {
    using R = StoredMessage;
    static const auto table = RecordTable::of<R>(
        "KXApiMessage", nullptr,
        {field<&R::version>("ApiVersion"), field<&R::type>("type"), field<&R::object>("object")});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

/// The archived fields of all kinds of objects.
struct KXApiObjectCoderImpl : platform::Record {
  int version = 1;
  QString objectType, title, description, text, error, errorDescription;
  QByteArray data, previewImageData;
  KXApiURLObject::Target targetContentType{};
  platform::Url url;

  static const RecordTable& fields() {
    using R = KXApiObjectCoderImpl;
    static const auto table = RecordTable::of<R>(
        "KXApiObjectCoderImpl", nullptr,
        {field<&R::version>("ApiVersion"), field<&R::objectType>("objectType"),
         field<&R::title>("title"), field<&R::description>("description"), field<&R::text>("text"),
         field<&R::error>("error"), field<&R::errorDescription>("errorDescription"),
         field<&R::data>("data"), field<&R::previewImageData>("previewImageData"),
         field<&R::targetContentType>("targetContentType"), field<&R::url>("url")});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

/// Calls `pair(the object's field, the coder's field)` for each field that is archived.
void pairFields(KXApiObject& object, KXApiObjectCoderImpl& coder, const auto& pair) {
  pair(object.title, coder.title);
  pair(object.description, coder.description);
  if (auto* const text = dynamic_cast<KXApiTextObject*>(&object)) {
    pair(text->text, coder.text);
  } else if (auto* const extend = dynamic_cast<KXApiExtendObject*>(&object)) {
    pair(extend->data, coder.data);
    pair(extend->previewImageData, coder.previewImageData);
  } else if (auto* const link = dynamic_cast<KXApiURLObject*>(&object)) {
    pair(link->targetContentType, coder.targetContentType);
    pair(link->url, coder.url);
    pair(link->previewImageData, coder.previewImageData);
  } else if (auto* const result = dynamic_cast<KXApiResultObject*>(&object)) {
    pair(result->error, coder.error);
    pair(result->errorDescription, coder.errorDescription);
  }
}

struct Kind {
  const char* name;
  bool (*fits)(const KXApiObject&);
  KXApiObjectPtr (*make)();
};

template <class T>
constexpr Kind kind(const char* name) {
  return {name, [](const KXApiObject& object) { return object.as<T>() != nullptr; },
          []() -> KXApiObjectPtr { return std::make_shared<T>(); }};
}

/// Derived kinds before their bases.
constexpr Kind kKinds[] = {
    kind<KXApiTextObject>("KXApiTextObject"),
    kind<KXApiImageObject>("KXApiImageObject"),
    kind<KXApiExtendObject>("KXApiExtendObject"),
    kind<KXApiAudioObject>("KXApiAudioObject"),
    kind<KXApiVideoObject>("KXApiVideoObject"),
    kind<KXApiNewsObject>("KXApiNewsObject"),
    kind<KXApiURLObject>("KXApiURLObject"),
    kind<KXApiResultObject>("KXApiResultObject"),
    kind<KXApiObject>("KXApiObject"),
};

QByteArray archiveObject(KXApiObject& object) {
  KXApiObjectCoderImpl coder;
  coder.objectType =
      std::ranges::find_if(kKinds, [&](const Kind& kind) { return kind.fits(object); })->name;
  pairFields(object, coder, [](const auto& own, auto& stored) { stored = own; });
  return Archive::writeKeyed(coder);
}

KXApiObjectPtr unarchiveObject(const QByteArray& bytes) {
  const auto coder = Archive::readRecord<KXApiObjectCoderImpl>(bytes);
  if (!coder) return nullptr;
  for (const Kind& kind : kKinds) {
    if (coder->objectType != kind.name) continue;
    const KXApiObjectPtr object = kind.make();
    if (coder->version >= 1) {
      pairFields(*object, *coder, [](auto& own, const auto& stored) { own = stored; });
    }
    return object;
  }
  return nullptr;
}

}  // namespace

QByteArray KXApiMessage::archived() const {
  StoredMessage stored;
  stored.type = type;
  if (object) stored.object = archiveObject(*object);
  return Archive::writeKeyed(stored);
}

std::optional<KXApiMessage> KXApiMessage::fromArchive(const QByteArray& bytes) {
  const auto stored = Archive::readRecord<StoredMessage>(bytes);
  if (!stored) return std::nullopt;
  if (stored->version < 1) return KXApiMessage{nullptr, Type::none};
  return KXApiMessage{stored->object.isNull() ? nullptr : unarchiveObject(stored->object),
                      stored->type};
}
