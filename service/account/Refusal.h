#pragma once

#include <exception>

namespace service {

/// Why a command is refused. The client has a text for most of these numbers.
enum class Code {
  failed = 1013,
  noFolder = 1019,
  noFile = 1020,
  noParent = 1026,
  tooMany = 1028,
  notAllowed = 1030,
  nameTaken = 1051,
  noSpace = 1053,
  intoItself = 1057,
  badName = 1088,
  passwordExists = 1908,
  samePassword = 1910,
  wrongPassword = 1913,
  passwordLocked = 1914,
  badRequest = 190013,
  versionLost = 190410,     // of a list, which the client then loads anew
  addressesEnded = 190411,  // the same, though nothing is lost
  noNote = 213004,
  noteChanged = 213005,
};

/// Thrown by whoever answers a command.
struct Refusal : std::exception {
  /// Usually nothing of a refused command stays. A wrong password has to be counted, though.
  enum class Keep { nothing, changes };

  explicit Refusal(Code code, Keep keep = Keep::nothing) : code(code), keep(keep) {}
  const char* what() const noexcept override { return "the command was refused"; }

  Code code;
  Keep keep;
};

}  // namespace service
