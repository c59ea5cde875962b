#include "app/common/device/DeviceEx.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <mutex>

#include "app/common/device/ZVUtil.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/keys/Keychain.h"
#include "platform/net/NetworkFacts.h"

namespace device {
namespace {

using platform::Keychain;
using platform::NetworkFacts;
using platform::UserDefaults;

const QString kIdentifierKey = QStringLiteral("ZelvarKeyChainUDIDKey");
const QString kIsInKeychainKey = QStringLiteral("hasWriteKeyChain");
const QString kKeychainItem = QStringLiteral("UUID");
constexpr int kIdentifierLength = 17;

/// ZVUtil has names for them, but these reports give their identifiers.
const QStringList kUnnamedModels{"iPod7,1", "iPad6,3", "iPad6,4"};

/// Keeps two threads from making two identifiers.
struct IdentifierLock {
  std::mutex mutex;
};

/// Three random bytes, then the lowest three of the time.
QString newIdentifier() {
  QByteArray bytes = QByteArray::fromStdString(base::random().bytes(3));
  const int64_t now = base::clock().wallMs();
  for (const int shift : {16, 8, 0}) bytes += static_cast<char>(now >> shift);
  return QString::fromLatin1(bytes.toHex('-'));
}

QString whileOnWifi(QString NetworkFacts::*fact) {
  const NetworkFacts facts = NetworkFacts::current();
  return facts.status == NetworkFacts::wifi ? facts.*fact : QString();
}

}  // namespace

QString getCurrentPlatform() {
  const QString identifier = getLocalPlatformName();
  return kUnnamedModels.contains(identifier) ? identifier : ZVUtil::getDevicePlatform();
}
QString getLocalPlatformName() {
  return ZVUtil::getDeviceName();
}
bool isIPhone() {
  return !isIPodTouch() && !isIPad();
}
bool isIPodTouch() {
  return getLocalPlatformName().startsWith("iPod");
}
bool isIPad() {
  return platform::DeviceFacts::current().isPad;
}

QString getCurrentIPAddress(const QString& interface) {
  ifaddrs* first = nullptr;
  if (::getifaddrs(&first) != 0) return {};
  const std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> list(first, ::freeifaddrs);
  for (const ifaddrs* each = first; each; each = each->ifa_next) {
    const bool isIPv4 = each->ifa_addr && each->ifa_addr->sa_family == AF_INET;
    const bool isWanted =
        interface.isNull() ? (each->ifa_flags & IFF_UP) != 0 : interface == each->ifa_name;
    if (!isIPv4 || !isWanted || (each->ifa_flags & IFF_LOOPBACK)) continue;
    char text[INET_ADDRSTRLEN];
    const auto* address = reinterpret_cast<const sockaddr_in*>(each->ifa_addr);
    return ::inet_ntop(AF_INET, &address->sin_addr, text, sizeof text);
  }
  return {};
}

/// Whichever interface this machine uses stands for the phone's Wi-Fi.
QString localWifiIPAddress() {
  return NetworkFacts::current().status == NetworkFacts::wifi ? getCurrentIPAddress() : QString();
}
bool networkAvailable() {
  return NetworkFacts::current().status != NetworkFacts::none;
}
bool activeWWAN() {
  return NetworkFacts::current().status == NetworkFacts::cellular;
}
bool activeWLAN() {
  return NetworkFacts::current().status == NetworkFacts::wifi;
}
QString currentWifiName() {
  return whileOnWifi(&NetworkFacts::ssid);
}
QString currentWifiAPMac() {
  return formatWifiAPMac(whileOnWifi(&NetworkFacts::bssid));
}

QString formatWifiAPMac(const QString& address) {
  if (address.isNull()) return {};
  QStringList parts = address.toLower().split(':');
  for (QString& part : parts) {
    if (part.size() == 1) part.prepend('0');
  }
  return parts.join('-');
}

QString wifiMacAddr() {
  const std::lock_guard lock(base::shared<IdentifierLock>()->mutex);
  UserDefaults& defaults = *UserDefaults::standard();
  QString identifier = defaults.text(kIdentifierKey);
  if (identifier.isEmpty()) {
    const Keychain::Item item = Keychain::shared()->load(kKeychainItem);
    if (item.state == Keychain::State::unreadable) return {};
    identifier =
        item.bytes.size() == kIdentifierLength ? QString::fromUtf8(item.bytes) : newIdentifier();
    (void)defaults.set(kIsInKeychainKey, false);
    (void)defaults.set(kIdentifierKey, identifier);  // on failure the keychain still has it
  }
  if (!defaults.boolean(kIsInKeychainKey) &&
      Keychain::shared()->replace(kKeychainItem, identifier.toUtf8())) {
    (void)defaults.set(kIsInKeychainKey, true);
  }
  return identifier;
}

}  // namespace device

QString getNetworkType() {
  return device::activeWLAN() ? "wifi" : device::activeWWAN() ? "3G/4G" : "unknow";
}
