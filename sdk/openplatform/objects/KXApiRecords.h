#pragma once

#include "platform/foundation/records/Record.h"

// The records on the pasteboards that all apps with this SDK share with the messenger.

/// An app that has registered with the messenger.
struct KXPluginMetadata : platform::Record {
  int apiVersion = 1;
  QString scheme;
  QString displayName;
  QString bundleIdentifier;
  QString version;
  /// The bytes of picture files by name.
  QVariantMap iconFiles;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

struct KXApiAdItem : platform::Record {
  int version = 1;
  QString title;
  QString description;
  QByteArray imageData;
  platform::Url target;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// Each element is an archive of its own, so that one app leaves those of others as they are.
struct KXDataArray : platform::Record {
  QList<QByteArray> array;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
