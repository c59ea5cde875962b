#pragma once

#include <functional>

namespace ui {
class ViewController;
}

/// Asks, in the window of this page or of the one that is shown, whether a transfer may go over the
/// cellular network. Whoever asks while it is open, or from within `agreed`, gets the same answer.
/// Main thread.
void askForCellular(const std::function<void()>& agreed, ui::ViewController* page = nullptr);
