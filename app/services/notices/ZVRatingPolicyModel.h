#pragma once

#include "app/services/notices/ZVAdvenoModel.h"

/// When and in which words the user is asked to rate the app; all of it is read from the extra
/// data. One thread at a time.
class ZVRatingPolicyModel final : public ZVAdvenoModel {
 public:
  struct Button {
    QString title;
    QString link;
    std::optional<int64_t> statCode;
  };

  bool isOn() const { return extdata().value("on_off").toBool(); }
  bool showAtOnce() const { return extNumber("forced2show") == 1; }
  bool showNextTime() const { return extNumber("forced2show") == 2; }
  int64_t version() const { return extNumber("version"); }

  QString title() const { return extText("title"); }
  QString message() const { return extText("message"); }
  QString cancelTitle() const { return extText("cancel_title"); }
  std::optional<int64_t> cancelStatCode() const { return statCode("cancel_code"); }
  /// Beside the cancel button: those of the two items that have a link.
  QList<Button> buttons() const;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  std::optional<int64_t> statCode(const QString& key) const;
};
