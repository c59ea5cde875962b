#pragma once

#include "base/ExpendableDatabase.h"
#include "sdk/analytics/Packages.h"

/// The events that have not reached the server yet, the newest 5,000 of them. A failure of the disk
/// is logged and costs events, nothing more. For one thread at a time.
class TallyoEventStore {
 public:
  struct Page {
    std::vector<tallyo::Event> events;
    /// 0 when the store is empty.
    int64_t lastRow = 0;
    uint64_t generation = 0;
  };

  TallyoEventStore();

  void add(const tallyo::Event& event);
  Page oldest(int count);
  bool remove(const Page& page);

 private:
  bool run(const base::ExpendableDatabase::Work& work);

  base::ExpendableDatabase database_;
};
