#pragma once

#include <QString>
#include <map>

#include "platform/ui/layout/Constraint.h"
#include "platform/ui/view/View.h"

using VFLViews = std::map<QString, ui::ViewPtr>;
using VFLMetrics = std::map<QString, double>;

/// Reads one line of the layout language into one constraint. Main thread.
/// The app does not use it yet.
///
///   title.top = icon.bottom + 5
///   cell.width = superview.width / 2 @750
///   button.height >= margin
///
/// Blanks may stand between all tokens and names ignore case. Where one name begins with another,
/// the longer one wins.
class ZVVFLParser {
 public:
  explicit ZVVFLParser(VFLViews views = {}, VFLMetrics metrics = {})
      : views_(std::move(views)), metrics_(std::move(metrics)) {}

  /// Not yet active. Null when the line cannot be read or makes no sense as a constraint.
  ui::ConstraintPtr parseLayoutConstraintWithVFLString(const QString& line);

 private:
  bool parseRightSide(ui::Constraint::Rule& rule);
  bool parseItem(ui::View*& view, ui::Attribute& attribute);
  std::optional<double> parseFactor();
  std::optional<double> parseConstant();
  std::optional<double> parseNumber();
  template <class Value>
  std::optional<Value> parseName(const std::map<QString, Value>& table);
  bool parseSign(QChar sign);

  const VFLViews views_;
  const VFLMetrics metrics_;
  QString rest_;  // of the line that is being read
};
