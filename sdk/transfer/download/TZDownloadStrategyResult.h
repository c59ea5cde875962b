#pragma once

#include "platform/foundation/records/Record.h"

/// One address that serves downloads on one kind of network.
class IPItem final : public platform::Record {
 public:
  int32_t apn = 0;
  QString ip;
  QString port;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// How an address was chosen.
enum TZDownloadStrategyType {
  kStrategyNone = 0,
  kStrategyRecent = 1,
  kStrategyOptimal = 2,
  kStrategyBackup = 3,
  kStrategyDomain = 4,
};

/// The address chosen for one attempt. Archives only what is worth knowing in the next run.
class TZDownloadStrategyResult final : public platform::Record {
 public:
  /// Ask for the host's own address.
  bool useHost = false;
  std::shared_ptr<IPItem> ipItem;
  QString host;
  QString hostRegx;  // the pattern that the host fits; null when none does
  int32_t apn = 0;
  int selStrategyType = kStrategyNone;
  int fileType = 0;

  /// "10.0.0.1:80"; null when the host itself is asked.
  QString address() const;
  /// The address alone, as callers are told.
  QString ip() const { return useHost || !ipItem ? QString() : ipItem->ip; }

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

using TZDownloadStrategyResultPtr = std::shared_ptr<TZDownloadStrategyResult>;
