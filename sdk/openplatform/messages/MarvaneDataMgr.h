#pragma once

#include "platform/foundation/records/Record.h"

/// Keeps records for the app under keys such as "MarvaneApiReq_0", and hands them to the general
/// pasteboard. In memory only; main thread. The app does not use it yet.
class MarvaneDataMgr {
 public:
  static MarvaneDataMgr& getInstance();

  /// Gives the key.
  QString addObjectInDataMgr(const platform::RecordPtr& object);
  /// Null for an unknown key.
  platform::RecordPtr objByKey(const QString& key) const { return objects_.value(key); }
  void removeKeyFromDataMgr(const QString& key) { objects_.remove(key); }
  /// Of its archive; 0 for an unknown key.
  qsizetype objSize(const QString& key) const { return archive(key).size(); }
  /// Gives the pasteboard type; null when nothing was put there.
  QString addObjectInPastboard(const QString& key) const;

 private:
  QByteArray archive(const QString& key) const;

  QMap<QString, platform::RecordPtr> objects_;
};
