#pragma once

#include <functional>

/// The questions that the phone itself asks the person before an app reads, takes or deletes
/// photos. All are asked, and answered once, on the main thread.
namespace platform::photos {

void askForAccess(std::function<void(bool granted)> answer);
void askForCamera(std::function<void(bool granted)> answer);
void askToDelete(size_t count, std::function<void(bool agreed)> answer);

}  // namespace platform::photos
