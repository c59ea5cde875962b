#pragma once

#include "tests/failures/tests/Action.h"

namespace failures {

/// One way in which an action meets a service or a network that is out of order.
struct Trouble {
  const char* name;
  /// What the service does to the action's request; without it there is no network.
  std::optional<service::AccessFault::Kind> fault;
  int64_t value = 0;
  /// The person doesn't wait for the answer.
  bool leaves = false;
  /// What the person is told when the action is not done: a pattern.
  QString reason = {};
};

/// A phone of its own, on which a person takes one action in one trouble, looks at what comes of it
/// and tries again. Drive it from the test's thread.
class Attempt {
 public:
  Attempt(const Action& action, const Trouble& trouble);

  void check();

 private:
  void goTo(const Place& place);
  /// From a page above it, which the person closes.
  void returnToPlace();
  void beginTrouble();
  void endTrouble();
  QString topPage();
  /// Until nothing asks the person to wait, for as long as the app may.
  void watch();
  void repeat(const Step& last);
  void expectTruth(const char* when);
  bool isDone();

  const Action& action_;
  const Trouble& trouble_;
  World world_;
  app::testing::Phone& phone_;
  const ui::Driver& driver_ = phone_.driver();
  /// The class of the place's page.
  QString page_;
  /// All that was on the screen since the trouble began.
  QStringList told_;
};

}  // namespace failures
