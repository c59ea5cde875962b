#pragma once

#include <set>

#include "app/testing/World.h"
#include "tests/failures/tests/Steps.h"

namespace failures {

using app::testing::World;

using Names = std::set<QString>;

/// A page of the app that shows names, and what the service has of them.
struct Place {
  /// From the main screen.
  Steps way;
  Names (*names)(World& world);
};

/// What a person does in a place. When it is done, a name comes there or goes, or the app says so.
struct Action {
  const char* name;
  /// Of the request that does it.
  const char* command;
  /// What the service has before.
  void (*prepare)(World& world);
  const Place& place;
  Steps steps;
  QString comes;
  QString goes;
  /// Where they do, when that is another place.
  const Place* elsewhere = nullptr;

  QString says = {};

  const Place& outcome() const { return elsewhere ? *elsewhere : place; }

  bool isDone(const Names& names) const {
    return (comes.isEmpty() || names.contains(comes)) && !names.contains(goes);
  }
};

inline void PrintTo(const Action& action, std::ostream* out) {
  *out << action.name;
}

/// All that the screens offer.
const std::vector<Action>& allActions();

}  // namespace failures
