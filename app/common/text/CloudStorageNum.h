#pragma once

#include <QString>
#include <optional>

/// A storage size, and its short texts: "1.50KB", "2G".
class CloudStorageNum {
 public:
  /// No size.
  CloudStorageNum() = default;
  /// A count of units of 2 to the power of `unit` bytes: 0 for bytes, 10 for KiB.
  CloudStorageNum(uint64_t size, int unit);

  /// With as many decimals as asked for; G is the largest unit. With "B" behind it on demand.
  QString kmgStringForNumber(int decimals, bool showSuffixB) const;
  /// Three digits or so; T is the largest unit.
  static QString kmgStringForNumber(double number);
  QString toString() const;

  /// How often the other size fits into this one; 0 when that is nothing.
  double calMultiple(const CloudStorageNum& other) const;

  /// In bytes.
  std::optional<int64_t> size;
  int unit = 10;
};
