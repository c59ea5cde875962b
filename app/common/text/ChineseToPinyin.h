#pragma once

#include <QString>

/// Chinese text in Latin letters, for sorting and grouping names. Any thread.
/// The app does not use it yet.
class ChineseToPinyin {
 public:
  /// "ZHONGGUO" for 中国. ASCII stays, in capitals; what is not in GB2312 is left out. Null for an
  /// empty text.
  static QString pinyinFromChiniseString(const QString& text);
  /// The capital under which the name is listed, or '#'.
  static char sortSectionTitle(const QString& text);
};

inline QString pinyin(const QString& text) {
  return ChineseToPinyin::pinyinFromChiniseString(text);
}
/// A sort key that puts names which begin with ASCII before Chinese ones.
QString sortedPinyin(const QString& text);
