#include "sdk/link/facade/drom/NewQEL_DromPropertyInfo.h"

#include "sdk/link/facade/drom/NewQEL_DromStreams.h"

namespace {

constexpr qsizetype kLongestDescription = 127;

void require(bool holds) {
  if (!holds) throw DROM_ERROR("DROM_ERROR");
}

bool isOfClass(const QVariant& value, const QString& name) {
  if (name == "NSNumber") return platform::isNumber(value);
  if (name == "NSString") return value.typeId() == QMetaType::QString;
  if (name == "NSData") return value.typeId() == QMetaType::QByteArray;
  const auto record = value.value<platform::RecordPtr>();
  return record && record->recordTable().name() == name.toStdString();
}

template <class Map>
bool describesEntries(const NewQEL_DromPair& key, const NewQEL_DromPair& value, const Map& map) {
  return std::all_of(map.keyValueBegin(), map.keyValueEnd(), [&](const auto& entry) {
    return key.describes(entry.first) && value.describes(entry.second);
  });
}

}  // namespace

NewQEL_DromPair NewQEL_DromPair::pairFromExtStr(QStringView text) {
  require(text.size() <= kLongestDescription && !text.startsWith('O'));
  return analyzeExtStr(text);
}

NewQEL_DromPair NewQEL_DromPair::analyzeExtStr(QStringView text) {
  NewQEL_DromPair pair;
  if (text.startsWith('O')) {
    pair.className_ = text.sliced(1).toString();
  } else if (text.startsWith('V')) {
    pair.parts_ = {analyzeExtStr(text.sliced(1))};
  } else {
    require(text.startsWith('M') && text.size() > 3);
    const qsizetype keyLength = text.sliced(1, 2).toUInt();
    const QStringView rest = text.sliced(3);
    require(keyLength < rest.size());
    pair.parts_ = {analyzeExtStr(rest.first(keyLength)), analyzeExtStr(rest.sliced(keyLength))};
  }
  return pair;
}

bool NewQEL_DromPair::describes(const QVariant& value) const {
  using NumberMap = QHash<int, QVariant>;
  if (parts_.empty()) return isOfClass(value, className_);
  if (parts_.size() == 1) {
    return value.typeId() == QMetaType::QVariantList &&
           std::ranges::all_of(value.toList(),
                               [this](const QVariant& each) { return parts_[0].describes(each); });
  }
  if (value.metaType() == QMetaType::fromType<NumberMap>()) {
    return describesEntries(parts_[0], parts_[1], value.value<NumberMap>());
  }
  return value.typeId() == QMetaType::QVariantMap &&
         describesEntries(parts_[0], parts_[1], value.toMap());
}

NewQEL_DromPropertyInfo NewQEL_DromPropertyInfo::fromPropertyName(const QString& propertyName) {
  const QStringList parts = propertyName.split('_');
  require(propertyName.startsWith("dromv2_p_") && parts.size() >= 5 && parts.size() <= 8);
  NewQEL_DromPropertyInfo info{
      .flag = parts[3] == "r", .tag = parts[2].toInt(), .name = parts[4].toStdString()};
  if (parts.size() == 8) info.ext = NewQEL_DromPair::pairFromExtStr(parts[7]);
  return info;
}
