#pragma once

#include <map>
#include <set>

#include "platform/ui/driver/Driver.h"

namespace restless {

/// Somebody who uses whatever is on the screen: taps, types, drags and goes back at random, and
/// prefers what was not touched yet. Drive it from the test's thread.
class Person {
 public:
  using Draw = std::function<size_t(size_t limit)>;

  /// The name starts all that the person types.
  Person(const ui::Driver& driver, Draw draw, std::function<QString()> name)
      : driver_(driver), draw_(std::move(draw)), name_(std::move(name)) {}

  /// What the person knows to type on a page, such as a password; null where anything will do.
  using Knowledge = std::function<QString(const QString& page, bool isSecret)>;
  void setKnowledge(Knowledge knowledge) { knowledge_ = std::move(knowledge); }
  /// Does one thing, and tells what.
  std::string act();
  /// Goes home and takes these steps as long as that is possible: the caption of what to tap, or
  /// one of the below.
  std::string runErrand(
      const QStringList& steps, const std::function<void()>& beforeStep = [] {});
  static inline const QString kTypeName = "(name)";
  static inline const QString kTypePin = "(pin)";
  static inline const QString kPressReturn = "(return)";
  /// Does one thing that may lead out of here.
  std::string leave();

 private:
  std::string touch();
  std::string tap(const ui::Driver::Found& found);
  bool take(const QString& step);
  std::string type();
  bool typeIntoPage();
  QString knownText();
  /// All fields of the form, as far as their texts are known.
  std::string fillIn();
  std::string typePin();
  std::string drag();
  QPointF anywhere();
  std::vector<ui::Driver::Found> look();

  const ui::Driver& driver_;
  const Draw draw_;
  const std::function<QString()> name_;
  Knowledge knowledge_;
  /// How often each was touched, by page and caption.
  std::map<QString, int> touched_;
};

/// The classes of the pages that are on the screen, the lowest first.
QStringList shownPages();

}  // namespace restless
