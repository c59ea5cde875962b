#pragma once

#include <map>
#include <vector>

#include "sdk/cloud/cache/xpCloudFileDBService.h"

namespace cloud {

/// The listings that are held in memory, by directory. Lists are replaced, never changed, so
/// whoever holds one can go on reading it. Not for two threads at once.
class DirMemory {
 public:
  static Entries nothing() { return {makeList<zelvar::DirItem>(), makeList<zelvar::FileItem>()}; }
  /// Empty lists when the directory is not held.
  Entries of(const Dirkey& dirkey);
  bool holds(const Dirkey& dirkey) const { return lists_.contains(dirkey); }
  void set(const Dirkey& dirkey, Entries entries) { lists_[dirkey] = {std::move(entries)}; }
  void drop(const Dirkey& dirkey);
  void clear() { *this = {}; }

  /// A load from the empty version names what there is, never what is gone. So entries that are
  /// held at its beginning and that no page has named by its end are taken out then.
  void beginLoad(const Dirkey& dirkey);
  /// Whether such a load has got to that version and no further.
  bool hasLoadedTo(const Dirkey& dirkey, const std::string& version) const;
  void endLoad(const Dirkey& dirkey);

  /// Changed entries take the place of the old ones, at the front for news (upward), else at the
  /// end.
  void apply(const Dirkey& dirkey, const DirPage& page, bool upward);
  /// Each entry from the directory that it names as its parent.
  void remove(const Entries& entries);
  void star(const FileList& files, bool star);
  /// Entries that the source does not hold are passed over.
  void move(const Dirkey& source, const Dirkey& destination, const Entries& entries);

 private:
  /// Entries with the pages that have come since. They are merged when somebody looks, for a large
  /// directory comes in hundreds of them.
  struct Listing {
    Entries entries = nothing();
    std::vector<ListStep<zelvar::DirItem>> dirSteps = {};
    std::vector<ListStep<zelvar::FileItem>> fileSteps = {};

    Entries& merged();
  };

  struct Load {
    Listing unconfirmed;
    std::string version = {};
  };

  std::map<Dirkey, Listing> lists_;
  std::map<Dirkey, Load> loads_;
};

}  // namespace cloud
