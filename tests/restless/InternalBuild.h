#pragma once

#include <filesystem>

namespace restless {

/// Makes the program's resources in the folder those of an internal build, which has more pages,
/// and lets this process use them. Before the app starts.
void useInternalBuild(const std::filesystem::path& folder);
/// Takes back a server that the person has typed in: there is none. Main thread.
void leaveTestServer();

}  // namespace restless
