#pragma once

#include <exception>
#include <string>

/// Notes the name and text of an exception that nobody has caught, so that the abort which follows
/// is reported under them. The stack is still that of the throw then. Any thread.
class TolmNSExpHandler {
 public:
  static void install();
  static void uninstall();
  static bool checkHandler();

  /// "std::runtime_error"
  static std::string nameOf(const std::type_info& type);
};
