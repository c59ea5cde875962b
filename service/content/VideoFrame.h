#pragma once

#include <QImage>
#include <filesystem>

namespace service {

/// An early picture of the film, upright; null when the file holds no film that we can read.
QImage videoFrame(const std::filesystem::path& film);

}  // namespace service
