#pragma once

#include <atomic>

#include "app/common/items/ListItem.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"

/// Runs the requests of one list, and turns their answers into sections, on a queue of its own: the
/// SDK answers from memory before it returns, and a list may have 100,000 items. Each answer holds
/// the whole list, so one is dropped when a newer answer or request exists. Main thread.
class ListLoader {
 public:
  struct Content {
    ListSections sections = {};
    std::vector<ListHeader> headers = {};
  };
  struct Status {
    bool hasMore = false;
    /// The last answer of its request.
    bool finished = true;
    platform::Error error = {};
  };
  /// Any thread, any number of times. `build` is not called for an error or a dropped answer.
  using Reply = std::function<void(Status status, std::function<Content()> build)>;
  /// Called on the loader's queue.
  using Request = std::function<void(const Reply& reply)>;
  /// Called on the main queue.
  using Show = std::function<void(Content& content, const Status& status)>;

  void load(Request request, Show show);

  /// One section for each of the lists that is not empty.
  template <class... Lists>
  static Content sectionsOf(const Lists&... lists) {
    Content content;
    const auto add = [&](const auto& items) {
      if (!items.empty()) content.sections.emplace_back(items.begin(), items.end());
    };
    (add(lists), ...);
    return content;
  }

 private:
  using Counter = std::atomic<uint64_t>;

  const platform::Queue queue_{"ListLoader"};
  const std::shared_ptr<Counter> newestRequest_ = std::make_shared<Counter>();
};
