#pragma once

namespace patch {

/// Holds the C functions of scripts as its class methods; the prelude makes a global of each. They
/// run on the thread of the calling script.
struct JTCFunSet {
  /// Registers the class with all functions.
  static void open();

 private:
  static void addGraphics();
  static void addDispatch();
};

}  // namespace patch
