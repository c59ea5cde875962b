#pragma once

/// The preview's step of the app's start. Main thread.
namespace preview {

/// Registers the viewers with the container, and the route to the file information page.
void start();

}  // namespace preview
