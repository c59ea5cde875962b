#include "sdk/login/store/tickets/SingleItemWrapper.h"

#include "platform/foundation/records/PropertyList.h"
#include "platform/keys/Keychain.h"
#include "sdk/login/store/log/AuthexLog.h"

using platform::Keychain;
using platform::PropertyList;

SingleItemWrapper::SingleItemWrapper(const QString& identifier, const QString& accessGroup)
    : name_("genp/" + accessGroup + '/' + identifier) {
  authexTrace("KeyChain identifier  %@", identifier);
  const Keychain::Item stored = Keychain::shared()->load(name_);
  if (stored.state == Keychain::State::found) item_ = PropertyList::read(stored.bytes).toMap();
}

bool SingleItemWrapper::setObject(const QByteArray& value, const QString& key) {
  if (value.isNull() || value == objectForKey(key)) return false;
  item_.insert(key, value);
  return Keychain::shared()->replace(name_, PropertyList::write(item_));
}

void SingleItemWrapper::resetKeychainItem() {
  Keychain::shared()->remove(name_);
  item_.clear();
}
