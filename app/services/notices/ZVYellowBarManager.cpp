#include "app/services/notices/ZVYellowBarManager.h"

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"

bool ZVYellowBarObj::isEqual(const ZVYellowBarObj& other) const {
  if (this == &other) return true;
  return type == other.type && !showText.isNull() && showText == other.showText && userInfo &&
         other.userInfo && userInfo->isEqual(*other.userInfo);
}

const std::shared_ptr<ZVYellowBarManager>& ZVYellowBarManager::share() {
  return base::shared<ZVYellowBarManager>();
}

qsizetype ZVYellowBarManager::indexOf(const ZVYellowBarObj& notice) const {
  for (qsizetype index = 0; index < notices_.size(); ++index) {
    if (notices_[index]->isEqual(notice)) return index;
  }
  return -1;
}

ZVYellowBarObjPtr ZVYellowBarManager::addYellowBarObj(ZVYellowBarObj notice) {
  auto added = std::make_shared<const ZVYellowBarObj>(std::move(notice));
  if (indexOf(*added) < 0) {
    notices_.insert(added->type == ZVYellowBarType::notice ? 0 : notices_.size(), added);
  }
  yellowBarPostChangeNotifacation();
  return added;
}

void ZVYellowBarManager::removeObject(const ZVYellowBarObj& notice) {
  if (const qsizetype index = indexOf(notice); index >= 0) notices_.removeAt(index);
  yellowBarPostChangeNotifacation();
}

void ZVYellowBarManager::removeFirstObject() {
  if (!notices_.isEmpty()) notices_.removeFirst();
  yellowBarPostChangeNotifacation();
}

void ZVYellowBarManager::clearnAllObj() {
  notices_.clear();
  yellowBarPostChangeNotifacation();
}

void ZVYellowBarManager::yellowBarPostChangeNotifacation() const {
  QVariantMap userInfo;
  if (const auto first = firstYellowBarObj()) {
    userInfo.insert(kZVYellowBarFirstObjectKey, QVariant::fromValue(first));
  }
  platform::NotificationCenter::shared()->postLater(kZVYellowBarDataDidChange, {}, userInfo);
}
