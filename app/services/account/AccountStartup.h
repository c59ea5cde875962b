#pragma once

namespace account {

/// Starts the link to the cloud of platform::deployment() and gives the cloud SDK its context, so
/// that a login can begin. Once, on main.
void startCloudAccess();

}  // namespace account
