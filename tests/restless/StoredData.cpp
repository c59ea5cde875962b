#include "tests/restless/StoredData.h"

#include <QStringEncoder>
#include <algorithm>

#include "base/Files.h"
#include "platform/foundation/records/PropertyList.h"

namespace restless {
namespace {

namespace fs = std::filesystem;

/// What is of all users by design.
constexpr std::string_view kShared[] = {
    "home/Documents/Caches/Pelvorn/Pelvorn.tmp",  // who has signed in here
    "home/Library/AuthexConf/",                   // the same, for the login SDK
    "home/Library/Caches/qellog/",                // the log
    "home/Library/Caches/Download",               // contents, found by their digest alone
    "preferences: TestQelIP",                     // an internal build's own server
    "preferences: QelIPv2",                       // the same, while it is in use
    "preferences.previous",                       // the settings before their last change
    "outbox/",                                    // what was given to other apps
    "pasteboards/",
    "photo",  // the camera roll and its index
};

bool isShared(const std::string& place) {
  return std::ranges::any_of(kShared, [&](auto start) { return place.starts_with(start); });
}

bool isOf(const std::string& place, uint64_t user) {
  return place.find(std::to_string(user)) != std::string::npos;
}

/// The ways in which files write a text.
std::vector<QByteArray> formsOf(const QString& name) {
  const QByteArray utf8 = name.toUtf8();
  const auto encoded = [&](QStringEncoder::Encoding encoding) -> QByteArray {
    return QStringEncoder(encoding)(name);
  };
  const qsizetype whole = utf8.size() / 3 * 3;
  return {utf8, encoded(QStringEncoder::Utf16LE), encoded(QStringEncoder::Utf16BE),
          utf8.left(whole).toBase64()};
}

}  // namespace

StoredData::Places StoredData::read() const {
  Places places;
  for (const auto& entry : fs::recursive_directory_iterator(phone_)) {
    const std::string place = entry.path().lexically_relative(phone_).string();
    if (!entry.is_regular_file() || isShared(place)) continue;
    const auto content = QByteArray::fromStdString(base::readFile(entry.path()).value_or(""));
    if (place != "preferences") {
      places[place] = content;
      continue;
    }
    const QVariantMap settings = platform::PropertyList::read(content).toMap();
    for (const auto& [key, value] : settings.asKeyValueRange()) {
      places[place + ": " + key.toStdString()] = platform::PropertyList::write(value);
    }
  }
  return places;
}

QStringList StoredData::findFaults(const std::vector<Owner>& owners, uint64_t present) {
  QStringList found;
  const Places places = read();
  Places away;
  for (const Owner& owner : owners) {
    const std::vector<QByteArray> forms = formsOf(owner.name);
    for (const auto& [place, content] : places) {
      const QString shown = owner.name + "'s " + QString::fromStdString(place);
      if (isOf(place, owner.number)) {
        // A database tidies up when it is closed.
        if (owner.number == present || place.find(".db") != std::string::npos) continue;
        const auto before = away_.find(place);
        if (before != away_.end() && before->second != content) found << shown + " was changed";
        away[place] = content;
      } else if (!isShared(place) &&
                 std::ranges::any_of(forms, [&](auto& form) { return content.contains(form); })) {
        found << owner.name + " in " + QString::fromStdString(place);
      }
    }
  }
  away_ = std::move(away);
  return found;
}

}  // namespace restless
