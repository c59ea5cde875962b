#pragma once

#include <QString>
#include <QStringList>
#include <functional>
#include <memory>

namespace platform {

/// Posted on the main thread after the facts have changed; NetworkFacts::current() has the new
/// ones.
inline const QString kNetworkFactsChanged = QStringLiteral("NetworkFactsChanged");

/// What the phone knows about its network: one snapshot, read afresh by whoever asks. Everything
/// that the client calls "network type" is derived from it there. Any thread.
struct NetworkFacts {
  enum Status { none = 0, cellular = 1, wifi = 2 };

  /// The cloud may live on this machine, so a missing route is no missing network.
  Status status = wifi;
  QString radio;        // the access technology of the cellular network, such as "LTE"
  QString countryCode;  // of the carrier, such as "460"
  QString networkCode;
  QString carrierName;
  QString ssid;
  QString bssid;
  QStringList nameServers;
  bool hasSystemProxy = false;

  bool operator==(const NetworkFacts&) const = default;

  /// Of a cellular radio: 2 to 4, or 0 when it is not known.
  static int generationOf(const QString& radio);

  static NetworkFacts current();
  /// Stored at once, told on main later. No network also breaks the requests that run.
  static void set(const NetworkFacts& facts);

  /// Called on the thread of set() when the network goes away, as long as the owner lives.
  static void whenLost(const std::weak_ptr<void>& owner, std::function<void()> lost);
};

}  // namespace platform
