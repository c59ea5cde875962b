#pragma once

#include <atomic>

#include "platform/net/NetworkFacts.h"

namespace webnet {

inline const QString kApnChangedNotification = QStringLiteral("KApnChangedNotifaction");

enum class ApnType { none = 0, cellular2G = 1, cellular3G = 3, lte = 4, wifi = 5 };

/// The network that the phone is on, in the numbers and words of the library's servers. Shared; set
/// on the main thread, read from any.
class HttpRequestManager {
 public:
  HttpRequestManager();

  void setApnType(const platform::NetworkFacts& network);
  ApnType getApnType() const { return curAPN_; }
  /// Whether the last setApnType() changed the type.
  bool isChanged() const { return curAPN_ != oldAPN_; }
  const char* apnImpGetApnString() const;
  /// The cellular radio last recognised; 0 before.
  int apnSubtype() const { return apnSubtype_; }

  int mccCode() const { return countryCode_.toInt(); }
  int mncCode() const { return networkCode_.toInt(); }
  QString mccmncStr() const;

 private:
  const QString countryCode_;
  const QString networkCode_;
  std::atomic<ApnType> curAPN_ = ApnType::none;
  std::atomic<ApnType> oldAPN_ = ApnType::none;
  std::atomic<int> apnSubtype_ = 0;
};

}  // namespace webnet
