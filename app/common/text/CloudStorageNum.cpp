#include "app/common/text/CloudStorageNum.h"

#include <cmath>
#include <string_view>

#include "app/common/text/ShortTexts.h"

namespace {

struct Scaled {
  double number;
  char unit;  // 0 below 1024
};

Scaled scale(double number, std::string_view units) {
  Scaled scaled{number, 0};
  for (const char unit : units) {
    if (std::abs(scaled.number) < 1024) break;
    scaled = {scaled.number / 1024, unit};
  }
  return scaled;
}

}  // namespace

CloudStorageNum::CloudStorageNum(uint64_t size, int unit)
    : size(static_cast<int64_t>(size << unit)), unit(0) {}

QString CloudStorageNum::kmgStringForNumber(int decimals, bool showSuffixB) const {
  const Scaled scaled = scale(static_cast<double>(size.value_or(0)), "KMG");
  QString text = fixedPoint(scaled.number, decimals);
  if (scaled.unit) text += scaled.unit;
  return showSuffixB ? text + 'B' : text;
}

QString CloudStorageNum::kmgStringForNumber(double number) {
  const Scaled scaled = scale(number, "KMGT");
  if (!scaled.unit) return fixedPoint(number, 0) + 'B';
  const int decimals = scaled.number > 99 ? 0 : scaled.number > 9 ? 1 : 2;
  return fixedPoint(scaled.number, decimals) + scaled.unit + 'B';
}

QString CloudStorageNum::toString() const {
  return kmgStringForNumber(static_cast<double>(size.value_or(0)));
}

double CloudStorageNum::calMultiple(const CloudStorageNum& other) const {
  const auto divisor = static_cast<double>(other.size.value_or(0));
  return divisor < double{0.1F} ? 0 : static_cast<double>(size.value_or(0)) / divisor;
}
