#pragma once

#include <google/protobuf/arena.h>
#include <sqlite3.h>

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/Database.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "service/account/AlbumFeed.h"
#include "service/account/Albums.h"
#include "service/account/DiskReserve.h"
#include "service/account/Links.h"
#include "service/account/PictureSearch.h"
#include "service/account/RecentFeed.h"
#include "service/account/Refusal.h"
#include "service/account/StoredContents.h"
#include "service/account/Tree.h"
#include "service/account/Uploads.h"

namespace service {

class Archives;

/// What every user may store, in bytes.
constexpr int64_t kTotalSpace = 2LL << 40;

/// What a command sees that only reads: the whole model, and whose part of it is asked for. All
/// that it reads is of one moment.
struct View {
  base::Database& database;  // only to read
  const Tree& tree;
  const PictureSearch& pictures;
  const RecentFeed& feed;
  const Albums& albums;
  const AlbumFeed& albumFeed;
  const StoredContents& contents;
  const Archives& archives;
  const Links& links;
  uint64_t user;
};

/// The same for a command that may change it. The database is in a transaction that is undone when
/// the command is refused.
struct Account {
  base::Database& database;
  Tree& tree;
  PictureSearch& pictures;
  RecentFeed& feed;
  Albums& albums;
  AlbumFeed& albumFeed;
  StoredContents& contents;
  Uploads& uploads;
  Archives& archives;
  const Links& links;
  uint64_t user;
  /// That of the data before this connection has written anything.
  uint64_t firstRevision;
  /// Files of which the answer says that the cloud has them. Their contents are read before it goes
  /// out; after a damaged one the command is done again.
  std::vector<Entry> promised = {};

  /// Tells clients which of two answers shows more. Each row that is written makes it grow, and so
  /// does each start, by the clock.
  uint64_t revision() const {
    const int64_t written = sqlite3_total_changes64(database.handle().getHandle());
    return firstRevision + static_cast<uint64_t>(written);
  }

  operator View() const {
    return {database, tree, pictures, feed, albums, albumFeed, contents, archives, links, user};
  }
};

/// One row of the table by which requests find their work.
struct Command {
  uint32_t number;
  /// Takes the request's envelope, gives the response's.
  std::function<std::string(Account&, std::string_view)> work;
  /// Whoever only reads waits for nobody who writes.
  enum class Way { change, seldomChange, read } way = Way::change;
  /// Other readers don't wait for it either.
  bool readsMuch = false;
  /// A repeated request gets the first one's answer.
  bool isDoneOnce = false;
  DiskReserve::Use reserve = DiskReserve::Use::change;
};

/// A row for a plain function over the command's two messages. Its first parameter tells whether it
/// changes anything: an Account&, or a View.
template <class Part, class Request, class Reply>
Command command(uint32_t number, void (*work)(Part, const Request&, Reply&)) {
  const auto answer = [number, work](Account& account, std::string_view bytes) {
    Request request;
    if (!zelvar::unpackRequest(bytes, number, nullptr, request)) {
      throw Refusal{Code::badRequest};
    }
    google::protobuf::Arena arena;  // lists are long, and others wait meanwhile
    Reply& reply = *google::protobuf::Arena::CreateMessage<Reply>(&arena);
    work(account, request, reply);
    return zelvar::packResponse(number, reply);
  };
  constexpr bool isReading = std::is_same_v<Part, const View&>;
  return {number, answer, isReading ? Command::Way::read : Command::Way::change};
}

/// For work that looks through all of a kind.
inline Command readAll(Command command) {
  command.readsMuch = true;
  return command;
}

/// For lists that now and then have something to put in order first. Only then they wait for those
/// who write.
inline Command seldomChange(Command command) {
  command.way = Command::Way::seldomChange;
  return command;
}

/// For work that leaves a second copy, or fails, when it is done again.
inline Command once(Command command) {
  command.isDoneOnce = true;
  return command;
}

/// For work that has to be possible on a full disk, too.
inline Command withReserve(DiskReserve::Use use, Command command) {
  command.reserve = use;
  return command;
}

/// For requests whose elements hold lists, which nobody counts: of two bytes each, they could take
/// all memory. The longest note of a phone makes 512 KB.
inline Command shortOnly(Command command) {
  command.work = [work = std::move(command.work)](Account& account, std::string_view bytes) {
    if (bytes.size() > 1 << 20) throw Refusal{Code::badRequest};
    return work(account, bytes);
  };
  return command;
}

/// The rows by subject. A new command is a function and a row in one of these.
std::vector<Command> albumCommands();
std::vector<Command> albumFeedCommands();
std::vector<Command> albumFileCommands();
std::vector<Command> archiveCommands();
std::vector<Command> binCommands();
std::vector<Command> feedCommands();
std::vector<Command> folderCommands();
std::vector<Command> groupCommands();
std::vector<Command> libraryCommands();
std::vector<Command> noteCommands();
std::vector<Command> passwordCommands();
std::vector<Command> placeCommands();
std::vector<Command> serviceCommands();
std::vector<Command> shareCommands();
std::vector<Command> transferCommands();

}  // namespace service
