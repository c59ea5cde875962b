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
  uint64_t state = 1;  // what an answer shows of it, in a number; 0 when this device changed it

  static EntryState of(const zelvar::FileItem& file);
  static EntryState of(const zelvar::DirItem& dir);
  static EntryState goneFromParent(const zelvar::FileItem& file);
  static EntryState goneFromParent(const zelvar::DirItem& dir);
  static EntryState goneFromEverywhere(const zelvar::FileItem& file);
};

/// Several questions to the service are under way at any time, and their answers may come in
/// another order than the states that they show. They all write the same rows: an old answer could
/// bring back a deleted file, or lose one that was moved, and nobody would ever ask again. So
/// whoever asks takes a RequestToken first; an answer that contradicts what was learnt since then
/// is not used, but asked for once more. Not for two threads at once.
class ResponseOrder {
 public:
  /// To be held until the answer has been used.
  using RequestToken = std::shared_ptr<const uint64_t>;
  RequestToken ask();

  /// False when the answer may be older than something that it contradicts. Else it is remembered
  /// for the questions that are still open.
  bool accept(const RequestToken& token, std::vector<EntryState> states);

  /// What this device itself has changed: older answers that show it otherwise are wrong.
  void changed(EntryState entry);
  /// True when an answer has brought the entry since the question. It may show more than the change
  /// that was asked for, so it stands.
  bool answeredSince(const RequestToken& token, const EntryState& entry) const;

 private:
  struct Mark {
    uint64_t time = 0;
    uint64_t answerTime = 0;
    EntryState seen;
  };
  void remember(EntryState entry);
  /// Forgets what no open question can contradict. Tells whether any but this one is open.
  bool othersOpen(const RequestToken* mine);

  std::vector<std::weak_ptr<const uint64_t>> open_;
  uint64_t now_ = 0;
  size_t tidyAt_ = 1000;
  std::unordered_map<std::string, Mark> marks_;
};

}  // namespace cloud
