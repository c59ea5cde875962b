#include "app/shared/views/layout/ZVVFLParser.h"

#include <QRegularExpression>
#include <cmath>

using ui::Attribute;
using ui::Relation;

namespace {

const std::map<QString, Attribute> kAttributes{
    {"left", Attribute::left},        {"right", Attribute::right},
    {"top", Attribute::top},          {"bottom", Attribute::bottom},
    {"leading", Attribute::leading},  {"trailing", Attribute::trailing},
    {"width", Attribute::width},      {"height", Attribute::height},
    {"centerX", Attribute::centerX},  {"centerY", Attribute::centerY},
    {"baseline", Attribute::baseline}};

const std::map<QString, Relation> kRelations{
    {"=", Relation::equal}, {"<=", Relation::lessOrEqual}, {">=", Relation::greaterOrEqual}};

}  // namespace

ui::ConstraintPtr ZVVFLParser::parseLayoutConstraintWithVFLString(const QString& line) {
  rest_ = line;
  ui::Constraint::Rule rule;
  if (!parseItem(rule.first, rule.attribute)) return nullptr;
  rule.relation = parseName(kRelations).value_or(Relation::equal);
  if (!parseRightSide(rule)) return nullptr;
  if (!std::isfinite(rule.multiplier) || !std::isfinite(rule.constant)) return nullptr;
  if (const auto priority = parseSign('@') ? parseNumber() : std::nullopt) {
    rule.priority = std::clamp(std::trunc(*priority), 1.0, ui::kRequired);
  }
  return ui::Constraint::make(rule);
}

bool ZVVFLParser::parseRightSide(ui::Constraint::Rule& rule) {
  const auto number = parseNumber();
  if (number && !parseSign('*')) {
    rule.constant = *number;
    return !parseSign('+') || parseItem(rule.second, rule.secondAttribute);
  }
  if (!parseItem(rule.second, rule.secondAttribute)) return false;
  rule.multiplier = parseFactor().value_or(number.value_or(1));
  rule.constant = parseConstant().value_or(0);
  return true;
}

/// "view.attribute"
bool ZVVFLParser::parseItem(ui::View*& view, Attribute& attribute) {
  view = parseName(views_).value_or(nullptr).get();
  if (!view || !parseSign('.')) return false;
  attribute = parseName(kAttributes).value_or(Attribute::none);
  return attribute != Attribute::none;
}

std::optional<double> ZVVFLParser::parseFactor() {
  if (parseSign('*')) return parseNumber();
  const auto divisor = parseSign('/') ? parseNumber() : std::nullopt;
  return divisor ? std::optional(1 / *divisor) : std::nullopt;
}

std::optional<double> ZVVFLParser::parseConstant() {
  if (parseSign('+')) return parseNumber();
  const auto number = parseSign('-') ? parseNumber() : std::nullopt;
  return number ? std::optional(-*number) : std::nullopt;
}

std::optional<double> ZVVFLParser::parseNumber() {
  static const QRegularExpression literal(R"(^\s*[+-]?(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?)");
  const QString digits = literal.match(rest_).captured();
  if (digits.isEmpty()) return parseName(metrics_);
  rest_.remove(0, digits.size());
  return digits.toDouble();
}

template <class Value>
std::optional<Value> ZVVFLParser::parseName(const std::map<QString, Value>& table) {
  rest_ = rest_.trimmed();
  std::optional<Value> found;
  qsizetype length = 0;
  for (const auto& [name, value] : table) {
    if (name.size() <= length || !rest_.startsWith(name, Qt::CaseInsensitive)) continue;
    found = value;
    length = name.size();
  }
  rest_.remove(0, length);
  return found;
}

bool ZVVFLParser::parseSign(QChar sign) {
  rest_ = rest_.trimmed();
  if (!rest_.startsWith(sign)) return false;
  rest_.remove(0, 1);
  return true;
}
