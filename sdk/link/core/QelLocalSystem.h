#pragma once

#include <map>
#include <string>
#include <variant>

#include "sdk/link/core/QelLoginTypes.h"

/// What a notification to the platform carries: a number or bytes.
using BridgeObject = std::variant<std::monostate, int, std::string>;

/// What the link asks of the phone. The platform implements it; any thread calls, with no lock
/// held, and waits for the response. Nothing is cached by the link, so reading must be cheap.
class QelLocalSystem {
 public:
  virtual ~QelLocalSystem() = default;

  /// Fills in the value of each key present; a key without a value keeps the caller's. 0 is
  /// success.
  virtual int get(std::map<std::string, std::string>& values) = 0;
  /// Keeps the pairs across starts, values with zero bytes included.
  virtual int save(const std::map<std::string, std::string>& values) = 0;

  /// Delivered later, on the main thread, in order.
  virtual void postNotification(const std::string& name, const BridgeObject& payload) = 0;
  virtual void postNotification(const std::string& name,
                                const std::map<std::string, BridgeObject>& payload) = 0;

  /// An account's stored login information. Saving merges.
  virtual int getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) = 0;
  virtual int saveLoginInfo(QelLoginType type, const std::string& account,
                            const QelLoginInfo& info) = 0;
  virtual int delLoginInfo(QelLoginType type, const std::string& account) = 0;
  /// Every account of the type.
  virtual int getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& accounts) = 0;
};
