#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "base/Process.h"
#include "sdk/cloud/cache/LostVersions.h"
#include "sdk/cloud/net/xpNetService.h"

namespace cloud {

/// Where the next page of a list begins.
struct ListPlace {
  /// The service's own text; empty at the beginning of the list.
  std::string version;
  /// Asks for what is newer than the version, else for what an earlier load has not brought yet.
  bool upward = false;
};

/// What the loop has to know of a page.
struct PageEnd {
  std::string version;
  /// There is no more of what was asked for.
  bool finished = false;
  bool hasEntries = false;
};

/// Brings one list of the phone up to date with the service, page after page. This class decides
/// how it goes on; a list adds where it begins, its request, and what becomes of a page:
///
///   begin() -> follow(place) -> request(place) -> receive(page) -> use(page) -> request(place) ...
///
/// It ends with the use of a page that is the last one, or with fail(). Its steps run one after the
/// other, on the cache's worker and on the response thread, and keep it alive.
template <class Page>
class ListSync : public std::enable_shared_from_this<ListSync<Page>> {
 public:
  virtual ~ListSync() = default;

  void start() { begin(false); }

 protected:
  /// How far a list is brought.
  enum class Goal {
    onePage,
    news,  // all that is newer than the place
    all,   // the news, and then the rest of the first load
  };
  struct Step {
    ListPlace from;
    ListPlace next;
    bool isLast = false;
  };

  /// Reads from where the list goes on. `anew` when the service refuses that place: an older copy
  /// of it was put back, or the user has a new password.
  virtual void begin(bool anew) = 0;
  virtual void request(const ListPlace& place) = 0;
  virtual PageEnd endOf(const Page& page) const = 0;
  /// Stores and shows a page. False when nobody wants the list any more.
  virtual bool use(const std::shared_ptr<const Page>& page, const Step& step) = 0;
  virtual void fail(int code) = 0;

  /// From the stored version, as it is.
  void follow(ListPlace place, Goal goal) {
    const bool isLost = LostVersions::isMarked(place.version);
    place_ = {LostVersions::withoutMarks(std::move(place.version)), place.upward};
    goal_ = goal;
    isLost && !std::exchange(hasBegunAnew_, true) ? begin(true) : ask();
  }

  /// That of the last request.
  const ListPlace& place() const { return place_; }

  /// For the response to a request.
  MessageBlock<Page> receiver() {
    return [this, self = this->shared_from_this()](
               int code, const std::shared_ptr<const Page>& page) { receive(code, page); };
  }

 private:
  void ask() {
    lossNumber_ = base::shared<LostVersions>()->number();
    request(place_);
  }

  void receive(int code, const std::shared_ptr<const Page>& page) {
    const bool isLost = code == kVersionLost;
    if ((isLost || code == kAddressesEnded) && !std::exchange(hasBegunAnew_, true)) {
      if (isLost) base::shared<LostVersions>()->markAll(lossNumber_);
      return begin(true);
    }
    if (code != 0) return fail(code);

    const PageEnd end = endOf(*page);
    const bool isStanding = end.version.empty() || end.version == place_.version;
    if (!end.finished && !end.hasEntries && isStanding) return repeat();
    emptyPages_ = 0;

    const bool isLast =
        goal_ == Goal::onePage || (end.finished && (!place_.upward || goal_ == Goal::news));
    const ListPlace next = {end.version, place_.upward && (!end.finished || isLast)};
    if (!use(page, {place_, next, isLast}) || isLast) return;
    place_ = next;
    ask();
  }

  /// A page that leads nowhere: to go on from its version would undo what there is.
  void repeat() {
    constexpr int kMaxEmptyPages = 3;
    if (++emptyPages_ == kMaxEmptyPages) return fail(responseNotRead);
    ask();
  }

  ListPlace place_;
  Goal goal_ = Goal::all;
  bool hasBegunAnew_ = false;
  uint64_t lossNumber_ = 0;  // at the last request
  int emptyPages_ = 0;       // in a row
};

}  // namespace cloud
