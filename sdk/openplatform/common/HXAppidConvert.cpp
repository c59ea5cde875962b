#include "sdk/openplatform/common/HXAppidConvert.h"

namespace {

constexpr qsizetype kMostDigits = 10;

/// Apps that the messenger knew under another number before they had an app id.
const QHash<uint32_t, uint32_t> kMessengerNumbers{{100393032, 624521252}, {201293, 400924063}};

}  // namespace

std::optional<HXAppidConvert> HXAppidConvert::withAppId(const QString& appId) {
  const auto isDigit = [](QChar c) { return c >= '0' && c <= '9'; };
  if (appId.size() > kMostDigits || !std::ranges::all_of(appId, isDigit)) return std::nullopt;
  if (appId.toULongLong() > UINT32_MAX) return std::nullopt;
  const uint32_t number = appId.toUInt();
  return HXAppidConvert{QString::number(number),
                        QString::asprintf("KX%08X", kMessengerNumbers.value(number, number))};
}
