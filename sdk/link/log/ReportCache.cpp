#include "sdk/link/log/ReportCache.h"

#include <algorithm>
#include <vector>

#include "base/FieldList.h"
#include "base/Files.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"

namespace qel {

namespace {

constexpr size_t kRoom = 524'288;
constexpr size_t kMostBytes = kRoom - 1024;

struct QelListDataStore {
  std::vector<qelkel::Bytes> bodies;

  static constexpr auto fields() {
    return base::fieldList(qelkel::optional(0, &QelListDataStore::bodies));
  }
};

}  // namespace

void ReportCache::load() {
  const auto bytes = base::readFile(file_, kRoom);
  if (!bytes) return qelError()("no cache file exist. filename:%s, errno:%d", file_.c_str(), errno);
  QelListDataStore store;
  if (const int error = UnpackGask(*bytes, store); error != Gask::Ok) {
    qelError()("unpack QelListDataStore error:%d", error);
    std::error_code ignored;
    std::filesystem::remove(file_, ignored);
    return;
  }
  bodies_.assign(store.bodies.begin(), store.bodies.end());
}

void ReportCache::add(std::string body) {
  if (body.size() > kMostBytes) return;
  size_t total = body.size();
  for (const std::string& each : bodies_) total += each.size();
  while (total > kMostBytes) {
    total -= bodies_.front().size();
    bodies_.pop_front();
  }
  bodies_.push_back(std::move(body));
  save();
}

void ReportCache::drop(const std::string& body) {
  const auto found = std::find(bodies_.begin(), bodies_.end(), body);
  if (found == bodies_.end()) return;
  bodies_.erase(found);
  save();
}

void ReportCache::save() const {
  QelListDataStore store;
  for (const std::string& body : bodies_) store.bodies.emplace_back(body);
  std::string bytes;
  if (const int error = PackGask(store, bytes, kRoom); error != Gask::Ok) {
    qelError()("pack QelListDataStore error. error:%d", error);
    return;
  }
  if (!base::replaceFile(file_, bytes, base::Durable::process)) {
    qelError()("write file error. errno:%d, path:%s", errno, file_.c_str());
  }
}

}  // namespace qel
