#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/FieldList.h"
#include "sdk/link/config/Serializable.h"

/// A strategy that the server tries out on some users: those whose number ends between
/// two texts of the same length.
struct QelStrategy {
  std::string sid;
  std::string name;
  std::string uinMin;
  std::string uinMax;
  /// Set once it has been followed for the current user.
  bool used = false;

  bool hasStrategy(const std::string& uin) const;
  /// False when the range covers everybody.
  bool isAlpha() const;
  std::string toString() const;

  static constexpr auto fields() {
    using S = QelStrategy;
    return base::fieldList(xml::Field{"sid", &S::sid}, xml::Field{"name", &S::name},
                           xml::Field{"uinMin", &S::uinMin}, xml::Field{"uinMax", &S::uinMax});
  }
};

class QelStrategyCenter {
 public:
  std::map<std::string, QelStrategy> strategies;

  bool hasStrategy(const std::string& sid, const std::string& uin) const;
  /// The same, and notes that the strategy is followed.
  bool useStrategy(const std::string& sid, const std::string& uin);
  /// The first strategy on trial that is followed for the user; empty when there is none.
  std::string curStrategy(const std::string& uin) const;
};
