#pragma once

#include "app/testing/Phone.h"
#include "tests/restless/CloudContents.h"

namespace restless {

/// What the app knows of its user. Call inside Phone::run(), while somebody is signed in.
struct PhoneMemory {
  /// The names of unfinished and finished transfers, by id.
  QMap<QString, QString> transfers;
  /// What the user has chosen in the settings.
  QVariantMap choices;

  static PhoneMemory read();
};

/// Each folder as the app lists it when it is opened, from the root down. Drive it from the test's
/// thread.
CloudContents::Folders foldersOn(app::testing::Phone& phone, const std::string& root);

}  // namespace restless
