#pragma once

#include <QDateTime>
#include <QImage>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

/// Made-up content for the sample cloud and the sample camera roll. The same description always
/// gives the same bytes. Any thread; needs no display.
namespace samples {

struct Place {
  double latitude = 0;
  double longitude = 0;
};

/// One photo. Neighbouring numbers show different motifs, and no two numbers the same picture.
struct Photo {
  int number = 0;
  QSize size{1200, 900};
  /// Left out of the file when invalid.
  QDateTime taken = {};
  std::optional<Place> place = {};
  /// The trip that it belongs to.
  std::string album = {};

  /// "IMG_1001.JPG"
  std::string fileName() const;
  QImage image() const;
  /// With date and place in its EXIF block.
  std::string jpeg() const;
};

/// Ten trips over three years, the oldest photo first, numbered from `firstNumber`.
std::vector<Photo> trips(int photosPerTrip, int firstNumber);
/// What a phone has taken in the weeks before `now`, the oldest first. None of it is in trips().
std::vector<Photo> cameraRoll(int count, const QDateTime& now);

/// Each file appears whole, under its own name. False when one could not be written.
bool saveInto(const std::filesystem::path& folder, const std::vector<Photo>& photos);

}  // namespace samples
