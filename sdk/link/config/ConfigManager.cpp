#include "sdk/link/config/ConfigManager.h"

#include <mutex>
#include <optional>

#include "base/Files.h"
#include "sdk/link/config/XmlElements.h"

namespace xml {

// The strategies lie in the file as a list; in memory each is found by its id.

template <>
void write(tinyxml2::XMLElement& element, const QelStrategyCenter& center, const char*) {
  std::vector<QelStrategy> list;
  for (const auto& [sid, strategy] : center.strategies) list.push_back(strategy);
  insertElementToParentElement(element, "strategyList", list, "strategy");
}

template <>
bool read(const tinyxml2::XMLElement& element, QelStrategyCenter& center, const char*) {
  std::vector<QelStrategy> list;
  const bool all = readElementFromParentElement(element, "strategyList", list, "strategy");
  for (QelStrategy& strategy : list) center.strategies[strategy.sid] = std::move(strategy);
  return all;
}

}  // namespace xml

/// Holds the newest snapshot until the task has written it. Outlives the manager, so that what was
/// saved last reaches the disk.
class ConfigManager::Writer : public std::enable_shared_from_this<Writer> {
 public:
  Writer(std::filesystem::path path, base::ExecutorPtr task)
      : path_(std::move(path)), task_(std::move(task)) {}

  void write(std::string text) {
    const std::lock_guard lock(mutex_);
    const bool queued = next_.has_value();
    next_ = std::move(text);
    if (!queued) task_->post([self = shared_from_this()] { self->writeNext(); });
  }

 private:
  void writeNext() {
    std::string text;
    {
      const std::lock_guard lock(mutex_);
      text = *std::exchange(next_, std::nullopt);
    }
    // The server tells most of it again; not worth waiting for the disk after every handshake.
    if (base::replaceFile(path_, text, base::Durable::process)) return;
    base::logError("Config",
                   base::format("save config file to %s fail, errno:%d", path_.c_str(), errno));
  }

  const std::filesystem::path path_;
  const base::ExecutorPtr task_;
  std::mutex mutex_;
  std::optional<std::string> next_;
};

ConfigManager::ConfigManager(std::filesystem::path configPath, base::Deployment settings,
                             base::ExecutorPtr saveTask)
    : deployment(std::move(settings)),
      ipInfoCenter(appInfo, deployment),
      configPath_(std::move(configPath)),
      writer_(std::make_shared<Writer>(configPath_, std::move(saveTask))) {
  commParameter.reportLogServer = deployment.text("log.server");
  commParameter.wifiAuthURL = deployment.text("portal.url");
  safeModeCfg.downloadURL = deployment.text("store.url");
}

bool ConfigManager::loadConfigFromFile() {
  if (!std::filesystem::exists(configPath_)) return false;  // the first start
  const auto text = base::readFile(configPath_, 64 << 20);
  tinyxml2::XMLDocument document;
  if (!text || document.Parse(text->data(), text->size()) != tinyxml2::XML_SUCCESS) {
    base::logError("Config", base::format("read config file %s fail, %s", configPath_.c_str(),
                                          text ? document.ErrorName() : "unreadable"));
    return false;
  }
  const tinyxml2::XMLElement* const root = document.RootElement();
  if (!root) return false;
  deserializeFromXml(*this, *root);
  return true;
}

void ConfigManager::saveConfigToFile() {
  ipInfoCenter.installedIpList();
  tinyxml2::XMLDocument document;
  tinyxml2::XMLElement* const root = document.NewElement("config");
  document.InsertFirstChild(root);
  serializeToXml(*this, *root);
  tinyxml2::XMLPrinter printer;
  document.Print(&printer);
  writer_->write({printer.CStr(), static_cast<size_t>(printer.CStrSize() - 1)});
}

void ConfigManager::addLogUploadInfo(const LogUploadInfo& info) {
  // The application's own requests all have the time 0, and each of them counts.
  if (info.time != 0) {
    std::erase_if(logUploadList, [&](const LogUploadInfo& old) { return old.time == info.time; });
  }
  logUploadList.push_back(info);
}

void ConfigManager::delLogUploadInfo(const LogUploadInfo& info) {
  std::erase(logUploadList, info);
}
