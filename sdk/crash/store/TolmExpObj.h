#pragma once

#include "base/FieldList.h"
#include "sdk/crash/wire/Packages.h"

/// One report as it is stored: what travels, and what only the phone needs.
struct TolmExpObj {
  tolm::ExceptionUpload report;
  /// The same for crashes at the same place of the same version.
  std::string hash;
  /// By the phone's clock, in milliseconds.
  int64_t time = 0;
  /// The length of its file; set when it is read.
  size_t encLen = 0;

  static constexpr auto fields() {
    return base::fieldList(tolm::required(0, &TolmExpObj::report),
                           tolm::required(1, &TolmExpObj::hash),
                           tolm::required(2, &TolmExpObj::time));
  }
};
