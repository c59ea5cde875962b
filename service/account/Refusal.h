#pragma once

namespace service {

/// Why a command is refused. The client has a text for each of these numbers.
enum class Code {
  failed = 1013,
  noFolder = 1019,
  noFile = 1020,
  noParent = 1026,
  nameTaken = 1051,
  noSpace = 1053,
  badName = 1088,
  passwordExists = 1908,
  samePassword = 1910,
  wrongPassword = 1913,
  passwordLocked = 1914,
  lockedArchive = 10408,
  largeArchive = 10606,
  badRequest = 190013,
};

/// Thrown by whoever answers a command; nothing of the command is kept then.
struct Refusal {
  Code code;
};

}  // namespace service
