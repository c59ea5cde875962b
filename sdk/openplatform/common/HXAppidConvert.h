#pragma once

#include <QString>
#include <optional>

/// The two forms of an app id. Any thread.
struct HXAppidConvert {
  /// The number without leading zeros.
  QString connectionAppId;
  /// "KX" and eight hex digits: the scheme by which the messenger calls the app back.
  QString mkxAppId;

  /// None unless the text is a decimal number of 32 bits.
  static std::optional<HXAppidConvert> withAppId(const QString& appId);
};
