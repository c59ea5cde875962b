#pragma once

#include <string>

namespace service {

/// A sun that rises over the sea, as MP4; empty when this machine cannot encode films.
std::string sampleFilm(int seconds);

}  // namespace service
