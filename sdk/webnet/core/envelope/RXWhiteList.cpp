#include "sdk/webnet/core/envelope/RXWhiteList.h"

#include "sdk/webnet/core/device/RXFileUtils.h"

namespace webnet {
namespace {

bool hasWildcard(QStringView pattern) {
  return pattern.contains('*') || pattern.contains('?');
}

/// Only the latest star is ever given more characters, so no pattern takes exponential time.
bool isLike(QStringView text, QStringView pattern) {
  qsizetype at = 0;
  qsizetype next = 0;
  qsizetype afterStar = -1;
  qsizetype starEnd = 0;
  while (at < text.size()) {
    const bool hasNext = next < pattern.size();
    if (hasNext && pattern[next] == '*') {
      afterStar = ++next;
      starEnd = at;
    } else if (hasNext && (pattern[next] == '?' || pattern[next] == text[at])) {
      ++next;
      ++at;
    } else if (afterStar >= 0) {
      next = afterStar;
      at = ++starEnd;
    } else {
      return false;
    }
  }
  return pattern.sliced(next).count('*') == pattern.size() - next;
}

}  // namespace

void RXWhiteList::Patterns::add(const QString& pattern) {
  if (!hasWildcard(pattern)) {
    names.insert(pattern);
  } else if (pattern.startsWith("*.") && !hasWildcard(pattern.sliced(1))) {
    suffixes.insert(pattern.sliced(1));
  } else {
    others.insert(pattern);
  }
}

RXWhiteList::RXWhiteList(QString fileName) : fileName_(std::move(fileName)) {
  clean();
}

bool RXWhiteList::isInWhiteList(const QString& host) const {
  if (host.isEmpty()) return false;
  const std::lock_guard lock(mutex_);
  if (patterns_.names.contains(host)) return true;
  for (qsizetype dot = host.indexOf('.'); dot >= 0; dot = host.indexOf('.', dot + 1)) {
    if (patterns_.suffixes.contains(host.sliced(dot))) return true;
  }
  return std::ranges::any_of(patterns_.others,
                             [&](const QString& pattern) { return isLike(host, pattern); });
}

void RXWhiteList::addHost(const QString& pattern) {
  const std::lock_guard lock(mutex_);
  patterns_.add(pattern);
}

void RXWhiteList::setWhiteList(const QStringList& patterns, bool cached) {
  Patterns sorted;
  for (const QString& pattern : patterns) sorted.add(pattern);
  if (cached && !fileName_.isEmpty()) RXFileUtils::save(patterns, fileName_);
  const std::lock_guard lock(mutex_);
  std::swap(patterns_, sorted);
}

void RXWhiteList::clean() {
  setWhiteList(fileName_.isEmpty() ? QStringList() : RXFileUtils::load(fileName_).toStringList());
}

}  // namespace webnet
