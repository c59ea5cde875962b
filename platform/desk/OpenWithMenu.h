#pragma once

#include <QString>
#include <functional>

namespace ui {
class ViewController;
}

namespace desk {

/// The sheet that offers a file to the desktop's program for its kind. That program gets a copy, so
/// it can never change the file itself. Main thread.
struct OpenWithMenu {
  enum class Result { sent, cancelled, failed };

  QString path;
  /// The user has chosen the program.
  std::function<void()> willSend;
  /// Once, when the sheet has gone and the copy, if any, has been handed over.
  std::function<void(Result)> ended;

  /// False, and nothing is called, when no program takes files.
  bool present(ui::ViewController& over) const;
};

}  // namespace desk
