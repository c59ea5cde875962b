#pragma once

#include "app/features/notes/Routes.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/testing/World.h"

/// Shows notes and sends their saves.
inline app::testing::PhoneOptions notePhone() {
  return {.services = []() -> ZVServiceManager::Services {
            return {ZVNoteTaskManager::sharedInstance()};
          },
          .launched =
              [] {
                ZVNavigationItem::install();
                notes::addRoutes();
              }};
}
