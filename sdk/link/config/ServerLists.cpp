#include "sdk/link/config/ServerLists.h"

#include <cjson/cJSON.h>

#include <memory>

#include "sdk/runtime/XpSystem.h"

namespace {

using Json = std::unique_ptr<cJSON, decltype(&cJSON_Delete)>;

Json parse(const std::string& text) {
  return Json(cJSON_ParseWithLength(text.data(), text.size()), cJSON_Delete);
}

/// Null when there is none, or something else than a text.
const char* text(const cJSON* object, const char* name) {
  return cJSON_GetStringValue(cJSON_GetObjectItemCaseSensitive(object, name));
}

}  // namespace

void parseStrategyFromJson(const std::string& json, QelStrategyCenter& center) {
  const Json root = parse(json);
  const cJSON* const list = cJSON_GetObjectItemCaseSensitive(root.get(), "strategys");
  if (!cJSON_IsArray(list)) return;
  center.strategies.clear();
  const cJSON* entry = nullptr;
  cJSON_ArrayForEach(entry, list) {
    const char* const sid = text(entry, "id");
    const char* const name = text(entry, "name");
    const char* const alpha = text(entry, "alpha");
    if (!sid || !name || !alpha) continue;
    const std::string range = alpha;
    const size_t dash = range.find('-');
    if (dash == std::string::npos || dash == 0 || range.size() != 2 * dash + 1) continue;
    center.strategies[sid] = {sid, name, range.substr(0, dash), range.substr(dash + 1)};
  }
}

void parseIpListFromJson(const std::string& json, QelIpType type, std::vector<IpInfo>& list) {
  const Json root = parse(json);
  std::vector<IpInfo> addresses;
  const cJSON* entry = nullptr;
  cJSON_ArrayForEach(entry, cJSON_GetObjectItemCaseSensitive(root.get(), "ips")) {
    IpInfo info{.sourceType = type};
    if (const char* const ip = text(entry, "ip")) info.ip = ip;
    if (const char* const port = text(entry, "port")) {
      info.port = static_cast<uint16_t>(xp_strtoll(port));
    }
    if (const char* const apn = text(entry, "apn")) {
      info.apnType = static_cast<QelAPNType>(xp_strtoll(apn));
    }
    if (const char* const remark = text(entry, "remark")) info.remark = remark;
    addresses.push_back(std::move(info));
  }
  if (!addresses.empty()) list = std::move(addresses);
}
