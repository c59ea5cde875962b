#include "sdk/runtime/xpfe.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <utility>

#include "sdk/runtime/XpLog.h"

namespace {

int fail(int error, const char* text, int line) {
  xpsyslog(XPLogLevel::error, "fevent", line, "%s", text);
  return error;
}

}  // namespace

const xpfe::Item* xpfe::Find(int64_t descriptor) const {
  const auto place =
      std::lower_bound(items_.begin(), items_.end(), descriptor,
                       [](const Item& item, int64_t wanted) { return item.descriptor < wanted; });
  return place != items_.end() && place->descriptor == descriptor ? &*place : nullptr;
}

xpfe::Item* xpfe::Find(int64_t descriptor) {
  return const_cast<Item*>(std::as_const(*this).Find(descriptor));
}

void xpfe::Changed() const {
  if (onChange_) onChange_();
}

int xpfe::Insert(Item item) {
  if (item.events == 0) return fail(EINVAL, "add illegal argument!", __LINE__);
  if (Find(item.descriptor)) return fail(EEXIST, "file aready existed!", __LINE__);
  if (items_.size() == kMost) return fail(ENOMEM, "out of memory!", __LINE__);
  const auto place = std::find_if(items_.begin(), items_.end(), [&](const Item& other) {
    return other.descriptor > item.descriptor;
  });
  item.serial = ++lastSerial_;
  items_.insert(place, std::move(item));
  Changed();
  return 0;
}

int xpfe::Add(int64_t descriptor, int events, int persist, Callback callback) {
  return Insert({descriptor, events, persist, std::nullopt, 0,
                 std::make_shared<const Callback>(std::move(callback))});
}

int xpfe::AddOnce(int64_t descriptor, int events, base::Millis timeout, Callback callback) {
  const int64_t deadline = base::clock().monotonicUs() + std::chrono::microseconds(timeout).count();
  return Insert(
      {descriptor, events, 0, deadline, 0, std::make_shared<const Callback>(std::move(callback))});
}

int xpfe::Set(int64_t descriptor, int events) {
  Item* const item = Find(descriptor);
  if (!item) return fail(EBADF, "file not found!", __LINE__);
  if ((item->events | events) == item->events) return 0;
  item->events |= events;
  Changed();
  return 0;
}

int xpfe::Unset(int64_t descriptor, int events) {
  Item* const item = Find(descriptor);
  if (!item) return EBADF;
  item->events &= ~events;
  if (item->events == 0) Remove(descriptor);
  return 0;
}

void xpfe::Remove(int64_t descriptor) {
  const Item* const item = Find(descriptor);
  if (!item) return;
  // What the callback holds may come back here when it is destroyed.
  const auto callback = item->callback;
  items_.erase(items_.begin() + (item - items_.data()));
}

void xpfe::CollectWanted(std::vector<Event>& wanted) const {
  wanted.clear();
  for (const Item& item : items_) wanted.push_back({item.descriptor, item.events});
}

std::optional<int64_t> xpfe::NextDeadlineUs() const {
  std::optional<int64_t> next;
  for (const Item& item : items_) {
    if (item.deadlineUs && (!next || *item.deadlineUs < *next)) next = item.deadlineUs;
  }
  return next;
}

size_t xpfe::Dispatch(std::span<const Event> ready) {
  struct Fired {
    int64_t descriptor;
    int events;
    uint64_t serial;
  };
  std::array<Fired, kMost> all;
  size_t count = 0;
  const int64_t now = base::clock().monotonicUs();
  for (const Item& item : items_) {
    const auto found = std::find_if(ready.begin(), ready.end(), [&](const Event& event) {
      return event.descriptor == item.descriptor;
    });
    int events = found == ready.end() ? 0 : found->events;
    if (events == 0 && item.deadlineUs && *item.deadlineUs <= now) events = XPEvent::kTimeout;
    if (events != 0) all[count++] = {item.descriptor, events, item.serial};
  }

  for (const Fired& each : std::span(all.data(), count)) {
    // A callback before this one may have removed the descriptor, or registered it anew.
    Item* item = Find(each.descriptor);
    if (!item || item->serial != each.serial) continue;
    constexpr int kAlways = XPEvent::kTimeout | XPEvent::kError;
    const int events = each.events & (item->events | kAlways);
    if (events == 0) continue;
    item->events = events & kAlways ? 0 : item->events & ~(events & ~item->persist);
    const auto callback = item->callback;
    (*callback)(events);
    item = Find(each.descriptor);
    if (item && item->events == 0) Remove(each.descriptor);
  }
  return count;
}
