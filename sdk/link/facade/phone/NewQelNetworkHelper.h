#pragma once

#include <QString>
#include <functional>
#include <memory>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/records/Settable.h"

/// Posted on main when the network has changed and the carrier's name with it. The object is the
/// new name, a QString.
inline const QString kCarrierNameChangedNotification =
    QStringLiteral("kCarrierNameChangedNotification");

struct NewQelCarrierInfo {
  /// 1 to 4 for the known carriers, else 0.
  int64_t carrierType = 0;
  /// Country code and network code, or "nomnc".
  QString MNC;
  QString carrierName;
  QString currentRadioAccessTechnology;
  /// These two keep their values while there is no carrier.
  int64_t mccNum = 0;
  int64_t mncNum = 0;
};

/// The phone's mobile carrier and radio, read anew whenever the network changes. Any thread.
class NewQelNetworkHelper : public std::enable_shared_from_this<NewQelNetworkHelper> {
 public:
  static const std::shared_ptr<NewQelNetworkHelper>& sharedInstance();
  NewQelNetworkHelper();

  NewQelCarrierInfo carrierInfo() const { return carrierInfo_.get(); }
  void updateCarrierInfo();
  /// The block is called on main.
  void updateAsyncCarrierInfoWithBlock(std::function<void(const NewQelCarrierInfo&)> block);

  int64_t getCarrierType() const { return carrierInfo().carrierType; }
  QString getMNC() const { return carrierInfo().MNC; }
  QString getCarrierName() const { return carrierInfo().carrierName; }
  /// The radio's generation, 2 to 4; 0 when it is not known.
  int64_t getWWANType() const;
  /// Of the carrier codes that the server sends.
  static int64_t carrierStringToType(const QString& code);

 private:
  void notifyNetworkAbilityChanged();

  platform::Settable<NewQelCarrierInfo> carrierInfo_;
  platform::Observer observer_{this};
};
