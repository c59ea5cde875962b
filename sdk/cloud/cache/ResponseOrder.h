#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "sdk/cloud/net/Items.h"

namespace cloud {

/// What is known of one file or directory at some moment: it lies in a directory, or is gone from
/// there.
struct EntryState {
  std::string key;     // the id, behind a letter that tells files from directories
  std::string parent;  // empty when it is gone from everywhere
  bool present = true;
  uint64_t state = 1;  // what a response shows of it, in a number; 0 when this device changed it

  static EntryState of(const zelvar::FileItem& file);
  static EntryState of(const zelvar::DirItem& dir);
  static EntryState goneFromParent(const zelvar::FileItem& file);
  static EntryState goneFromParent(const zelvar::DirItem& dir);
  static EntryState goneFromEverywhere(const zelvar::FileItem& file);
  /// Stands for all that the first page of a directory leaves unsaid: it names nothing that is
  /// gone.
  static EntryState firstPageOf(const Dirkey& dirkey);
  /// Whether there is such a directory: told by itself, its parent and its files.
  static EntryState existence(const Dirkey& dirkey, bool present);
};

/// Several requests are under way at any time, and their responses may arrive in another order than
/// the states that they show. They all write the same rows: an old response could bring back a
/// deleted file, or lose one that was moved, and nobody would ever ask again. So every request
/// takes a RequestToken first; a response that contradicts what was learnt since then is not used,
/// but requested once more. Not for two threads at once.
class ResponseOrder {
 public:
  /// To be held until the response has been used.
  using RequestToken = std::shared_ptr<const uint64_t>;
  RequestToken ask();

  /// False when the response may be older than something that it contradicts. Else it is remembered
  /// for the requests that are still open.
  bool accept(const RequestToken& token, std::vector<EntryState> states);

  /// What this device itself has changed: older responses that show it otherwise are wrong.
  void changed(EntryState entry);

  /// What to do with a change that the service has confirmed.
  enum class Verdict {
    apply,
    /// A response has shown the entry meanwhile, and may even be younger than the change: another
    /// device can have undone it. Apply the change, but load the entry's lists anew.
    applyAndReload,
    /// A later request has found the entry changed. That may show more than this change.
    skip,
  };
  /// `before` is the entry as it was when the change was sent.
  Verdict judge(const RequestToken& change, const EntryState& before) const;

 private:
  struct Mark {
    uint64_t time = 0;
    EntryState seen;
    // The last response that named the entry.
    uint64_t requestTime = 0;
    uint64_t responseTime = 0;
    EntryState shown;
  };
  Mark& remember(const EntryState& entry);
  /// Forgets what no open request can contradict. Tells whether any but this one is open.
  bool othersOpen(const RequestToken* mine);

  std::vector<std::weak_ptr<const uint64_t>> open_;
  uint64_t now_ = 0;
  size_t tidyAt_ = 1000;
  std::unordered_map<std::string, Mark> marks_;
};

}  // namespace cloud
