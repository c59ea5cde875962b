#pragma once

#include "platform/photos/PhotoLibrary.h"

namespace ui {
class ViewController;
}

/// The phone's own pages that give an app one picture. Each is presented over the page, closes
/// itself, and answers once when it has gone. Main thread.
namespace platform::photos {

/// A grid of the library's pictures. Null after a cancel.
void pickFromLibrary(ui::ViewController& over, std::function<void(AssetPtr)> done);

/// A desk has no camera: the person chooses the picture of the library that stands for the shot.
class Camera {
 public:
  static const std::shared_ptr<Camera>& shared();

  Authorization authorization() const { return access_.get(); }
  /// As the phone's settings do.
  void setAuthorization(Authorization authorization) { access_.set(authorization); }

  /// Asks for access the first time. A null image after a cancel or without access.
  void takePicture(ui::ViewController& over, std::function<void(const QImage&)> done);

 private:
  StoredAuthorization access_{"camera-access"};
};

}  // namespace platform::photos
