#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <variant>

#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelLoginTypes.h"
#include "sdk/tagged/DromFields.h"

/// How the application speaks of accounts: texts, bytes, and numbers for flags and times.
using QelLoginValue = std::variant<std::string, qelkel::Bytes, int64_t>;
using QelLoginDictionary = std::map<QelLoginInfoType, QelLoginValue>;

/// "sdkcode", "sdkdesc", "qelcode", "qeldesc", "bizcode", "bizdesc".
using QelErrorDictionary = std::map<std::string, std::variant<int64_t, std::string>>;
QelErrorDictionary convertToDictionary(const QelErrorInfos& error);

/// Hears how sign-ins and sign-outs end. On the link's own task.
class QelLoginResultDelegate {
 public:
  virtual ~QelLoginResultDelegate() = default;
  virtual void loginSucceed(QelLoginType /*type*/, const QelLoginDictionary& /*info*/) {}
  virtual void loginFailed(const QelErrorDictionary& /*error*/,
                           const QelLoginDictionary& /*info*/) {}
  virtual void logoutSuccess() {}
  virtual void logoutFail(const QelErrorDictionary& /*error*/) {}
};
