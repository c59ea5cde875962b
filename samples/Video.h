#pragma once

#include <string>

namespace samples {

/// A sun that rises over the sea, as MP4; empty when this machine cannot encode videos.
std::string video(int seconds);

}  // namespace samples
