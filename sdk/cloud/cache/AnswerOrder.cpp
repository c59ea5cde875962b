#include "sdk/cloud/cache/AnswerOrder.h"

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

bool contradict(const Sighting& a, const Sighting& b) {
  if (a.present && b.present) return a.state == 0 || a.state != b.state;
  if (!a.present && !b.present) return false;
  // Gone from one directory says nothing about another.
  return a.parent.empty() || b.parent.empty() || a.parent == b.parent;
}

}  // namespace

Sighting Sighting::of(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(),
          .parent = file.parent_dirkey(),
          .state = stateOf({file.parent_dirkey(), file.file_name()},
                           {file.file_size(), file.modify_time()})};
}

Sighting Sighting::of(const zelvar::DirItem& dir) {
  return {.key = 'd' + dir.dirkey(),
          .parent = dir.parent_dirkey(),
          .state = stateOf({dir.parent_dirkey(), dir.dir_name()}, {dir.modify_time()})};
}

Sighting Sighting::goneFromParent(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(), .parent = file.parent_dirkey(), .present = false};
}

Sighting Sighting::goneFromParent(const zelvar::DirItem& dir) {
  return {.key = 'd' + dir.dirkey(), .parent = dir.parent_dirkey(), .present = false};
}

Sighting Sighting::goneFromEverywhere(const zelvar::FileItem& file) {
  return {.key = 'f' + file.file_id(), .parent = {}, .present = false};
}

AnswerOrder::Question AnswerOrder::ask() {
  auto question = std::make_shared<const uint64_t>(now_);
  open_.push_back(question);
  return question;
}

bool AnswerOrder::accept(const Question& question, std::vector<Sighting> sightings) {
  const bool remembered = othersOpen(&question);
  for (const Sighting& sighting : sightings) {
    const auto known = marks_.find(sighting.key);
    if (known == marks_.end() || known->second.time <= *question) continue;
    if (contradict(known->second.seen, sighting)) return false;
  }
  ++now_;
  if (!remembered) return true;
  for (Sighting& sighting : sightings) remember(std::move(sighting));
  return true;
}

void AnswerOrder::changed(Sighting sighting) {
  ++now_;
  if (!othersOpen(nullptr)) return;
  sighting.state = 0;
  remember(std::move(sighting));
}

bool AnswerOrder::answeredSince(const Question& question, const Sighting& sighting) const {
  const auto known = marks_.find(sighting.key);
  return known != marks_.end() && known->second.answerTime > *question;
}

void AnswerOrder::remember(Sighting sighting) {
  Mark& mark = marks_[sighting.key];
  mark.time = now_;
  if (sighting.state != 0) mark.answerTime = now_;
  // That it has left one directory is no news when it is known to lie in another.
  if (!sighting.present && mark.seen.present && !contradict(mark.seen, sighting)) return;
  mark.seen = std::move(sighting);
}

bool AnswerOrder::othersOpen(const Question* mine) {
  std::erase_if(open_, [](const auto& question) { return question.expired(); });
  const size_t others = open_.size() - (mine ? 1 : 0);
  if (open_.empty()) {
    marks_.clear();
  } else if (marks_.size() > tidyAt_) {
    uint64_t oldest = now_;
    for (const auto& each : open_) {
      if (const Question question = each.lock()) oldest = std::min(oldest, *question);
    }
    std::erase_if(marks_, [oldest](const auto& each) { return each.second.time <= oldest; });
    tidyAt_ = 2 * marks_.size() + 1000;
  }
  return others > 0;
}

}  // namespace cloud
