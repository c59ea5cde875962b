#pragma once

#include <QString>

namespace ui {

/// What the driver looks for on the screen. A plain text matches whole.
struct Target {
  enum class Kind { text, partOfText, picture };

  Target(const char* text) : value(QString::fromUtf8(text)) {}
  Target(QString text, Kind kind = Kind::text) : value(std::move(text)), kind(kind) {}

  /// Among several matches, counted from the top of the screen; the first is 0.
  Target nth(int number) const {
    Target target = *this;
    target.index = number;
    return target;
  }
  bool matches(const Target& shown) const {
    if (kind != Kind::partOfText) return shown.kind == kind && shown.value == value;
    return shown.kind == Kind::text && shown.value.contains(value);
  }

  QString value;
  Kind kind = Kind::text;
  int index = 0;
};

inline Target containing(const QString& part) {
  return {part, Target::Kind::partOfText};
}
/// A named picture, without ".png".
inline Target picture(const QString& name) {
  return {name, Target::Kind::picture};
}

}  // namespace ui
