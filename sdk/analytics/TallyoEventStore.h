#pragma once

#include <functional>
#include <memory>

#include "base/Database.h"
#include "sdk/analytics/Packages.h"

/// The events that have not reached the server yet, the newest 5,000 of them. A failure of the disk
/// is logged and costs events, nothing more. For one thread at a time.
class TallyoEventStore {
 public:
  struct Page {
    std::vector<tallyo::Event> events;
    /// 0 when the store is empty.
    int64_t lastRow = 0;
  };

  void add(const tallyo::Event& event);
  Page oldest(int count);
  bool removeUpTo(int64_t row);

 private:
  bool withDatabase(const std::function<void(base::Database&)>& work);

  std::unique_ptr<base::Database> database_;
};
