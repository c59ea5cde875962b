#pragma once

#include <SQLiteCpp/SQLiteCpp.h>

#include <filesystem>
#include <stdexcept>

#include "base/Database.h"

namespace service {

/// What the databases of the service have in common: nobody can make them anew, and whoever runs
/// the service has to be told which file is wrong and what helps.

/// For a database that an earlier run has made: throws when it is missing or empty. Its log goes
/// aside first, since SQLite would play that into the copy that is put back.
void expectDatabase(const std::filesystem::path& path);

/// Throws when a newer program has written it: its tables may hold what this one would lose.
void checkVersion(base::Database& database);

/// For a database that is about to be opened. In a copy that was made while it grew, the first page
/// knows fewer pages than there are, and nothing on the others could be read.
void expectAllPages(const std::filesystem::path& path);

/// Tells in the log when a table is damaged, as in a copy that was made while the service ran, and
/// finds again what only an index has lost. The service goes on: who has no other copy needs what
/// can still be read. Leaves out the table that takes long to look through. False when one is still
/// damaged afterwards: its indexes do not know who needs a content.
bool checkTables(base::Database& database, const std::string& longOne);

/// Does what this version of the program asks of a database that an older one has written. Once,
/// and whole.
void upgrade(base::Database& database, const std::function<void()>& work = {});

/// For a table that an older program may have made without it. True when it was missing: the caller
/// fills it, in one transaction with this. A table that there is not yet gets it when it is made.
bool addColumn(base::Database& database, const std::string& table, const std::string& name,
               const std::string& type);

/// Gives the disk what erased rows have left behind, once that is more than half of the file.
void shrink(base::Database& database);

/// The text for a failure to open the file or to read it.
std::runtime_error cannotOpen(const std::filesystem::path& path, const SQLite::Exception& error);

/// Runs what opens the database.
template <class Open>
auto openKept(const std::filesystem::path& path, Open open) {
  try {
    return open();
  } catch (const SQLite::Exception& error) {
    throw cannotOpen(path, error);
  }
}

}  // namespace service
