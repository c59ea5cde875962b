#include "sdk/cloud/cache/ResponseOrder.h"

#include <algorithm>
#include <functional>

namespace cloud {
namespace {

uint64_t stateOf(std::initializer_list<std::string_view> texts,
                 std::initializer_list<int64_t> numbers) {
  uint64_t state = 0;
  const auto mix = [&state](uint64_t hash) { state = (state ^ hash) * 0x9E3779B97F4A7C15ull; };
  for (const std::string_view text : texts) mix(std::hash<std::string_view>()(text));
  for (const int64_t number : numbers) mix(static_cast<uint64_t>(number));
  return state | 1;
}

bool contradict(const EntryState& a, const EntryState& b) {
  if (a.present && b.present) return a.state == 0 || a.state != b.state;
  if (!a.present && !b.present) return false;
  // Gone from one directory says nothing about another.
  return a.parent.empty() || b.parent.empty() || a.parent == b.parent;
}

}  // namespace

EntryState EntryState::of(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(),
          .parent = file.parent_dirkey(),
          .state = stateOf({file.parent_dirkey(), file.file_name()},
                           {file.file_size(), file.modify_time()})};
}

EntryState EntryState::of(const zelvar::DirItem& dir) {
  return {.key = 'd' + dir.dirkey(),
          .parent = dir.parent_dirkey(),
          .state = stateOf({dir.parent_dirkey(), dir.dir_name()}, {dir.modify_time()})};
}

EntryState EntryState::goneFromParent(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(), .parent = file.parent_dirkey(), .present = false};
}

EntryState EntryState::goneFromParent(const zelvar::DirItem& dir) {
  return {.key = 'd' + dir.dirkey(), .parent = dir.parent_dirkey(), .present = false};
}

EntryState EntryState::goneFromEverywhere(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(), .parent = {}, .present = false};
}

EntryState EntryState::firstPageOf(const Dirkey& dirkey) {
  return {.key = 'p' + dirkey.bytes, .parent = {}};
}

EntryState EntryState::existence(const Dirkey& dirkey, bool present) {
  return {.key = 'e' + dirkey.bytes, .parent = {}, .present = present};
}

ResponseOrder::RequestToken ResponseOrder::ask() {
  auto token = std::make_shared<const uint64_t>(++now_);
  open_.push_back(token);
  return token;
}

bool ResponseOrder::accept(const RequestToken& token, std::vector<EntryState> states) {
  const bool remembered = othersOpen(&token);
  for (const EntryState& entry : states) {
    const auto known = marks_.find(entry.key);
    if (known == marks_.end() || known->second.time <= *token) continue;
    if (contradict(known->second.seen, entry)) return false;
  }
  ++now_;
  if (!remembered) return true;
  for (EntryState& entry : states) {
    Mark& mark = remember(entry);
    mark.requestTime = *token;
    mark.responseTime = now_;
    mark.shown = std::move(entry);
  }
  return true;
}

void ResponseOrder::changed(EntryState entry) {
  ++now_;
  if (!othersOpen(nullptr)) return;
  entry.state = 0;
  remember(entry);
}

ResponseOrder::Verdict ResponseOrder::judge(const RequestToken& change,
                                            const EntryState& before) const {
  const auto known = marks_.find(before.key);
  if (known == marks_.end() || known->second.responseTime <= *change) return Verdict::apply;
  const Mark& mark = known->second;
  const bool isDifferent = !mark.shown.present || mark.shown.state != before.state;
  if (mark.requestTime > *change && isDifferent) return Verdict::skip;
  return Verdict::applyAndReload;
}

ResponseOrder::Mark& ResponseOrder::remember(const EntryState& entry) {
  Mark& mark = marks_[entry.key];
  mark.time = now_;
  // That it has left one directory is no news when it is known to lie in another.
  if (entry.present || !mark.seen.present || contradict(mark.seen, entry)) mark.seen = entry;
  return mark;
}

bool ResponseOrder::othersOpen(const RequestToken* mine) {
  std::erase_if(open_, [](const auto& token) { return token.expired(); });
  const size_t others = open_.size() - (mine ? 1 : 0);
  if (open_.empty()) {
    marks_.clear();
  } else if (marks_.size() > tidyAt_) {
    uint64_t oldest = now_;
    for (const auto& each : open_) {
      if (const RequestToken token = each.lock()) oldest = std::min(oldest, *token);
    }
    std::erase_if(marks_, [oldest](const auto& each) { return each.second.time <= oldest; });
    tidyAt_ = 2 * marks_.size() + 1000;
  }
  return others > 0;
}

}  // namespace cloud
