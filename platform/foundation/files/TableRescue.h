#pragma once

#include <string>

namespace platform {

/// A table of leveldb is read by the index at its end. Where that is damaged or cut off, this
/// writes the table anew from the records in front of it, so that RepairDB() takes them over. For a
/// closed store without compression.
void rescueTables(const std::string& folder);

}  // namespace platform
