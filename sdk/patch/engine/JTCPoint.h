#pragma once

#include <QVariant>
#include <memory>

namespace patch {

/// A C address with the type of what it points to ("^i"), for scripts. It owns nothing. Through a
/// null address it reads nil and writes nothing. One thread at a time.
class JTCPoint {
 public:
  /// Registers the class.
  static void open();
  static std::shared_ptr<JTCPoint> make(void* cPoint, const QString& pointType);
  /// Null when the value is no JTCPoint.
  static void* addressIn(const QVariant& value);
  /// "unsigned int *" gives "^I".
  static QString translatePointTypeFromCommonType(const QString& name);

  QVariant contentAtPlace(int64_t place) const;
  void setContent(const QVariant& value, int64_t place);
  void toAddPlace(int64_t count) { cPoint_ = addressOf(count); }
  void copyContentFromJTCPoint(const JTCPoint& other);

 private:
  /// 0 when there is none.
  char elementType() const;
  bool holdsPointers() const { return elementType() == '^' || elementType() == '*'; }
  size_t elementSize() const;
  /// Places count elements for numbers, and bytes for objects and pointers.
  void* addressOf(int64_t place) const;

  void* cPoint_ = nullptr;
  QString pointType_;
};

}  // namespace patch
