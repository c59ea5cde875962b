#include "sdk/link/config/ConfigManager.h"

#include <mutex>
#include <optional>

#include "base/Files.h"
#include "base/Format.h"
#include "base/Process.h"
#include "sdk/link/config/XmlElements.h"
#include "sdk/link/wire/QelLog.h"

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

namespace {

/// The settings of the deployment that values of the file start from.
std::map<std::string, std::string> settingsThatAreCopied(const base::Deployment& deployment) {
  std::map<std::string, std::string> settings;
  for (const char* name :
       {"access.ports", "access.domain.1", "access.domain.2", "access.domain.3", "access.backups.1",
        "access.backups.2", "access.backups.3", "log.server", "portal.url", "store.url"}) {
    if (deployment.has(name)) settings[name] = deployment.text(name);
  }
  return settings;
}

}  // namespace

/// Holds the newest snapshot of one file until it is written. All managers of that file share it,
/// so that none reads the file while a snapshot of another waits. Any thread.
class ConfigManager::Writer : public std::enable_shared_from_this<Writer> {
 public:
  static std::shared_ptr<Writer> of(const std::filesystem::path& path) {
    Registry& registry = *base::shared<Registry>();
    const std::lock_guard lock(registry.mutex);
    std::shared_ptr<Writer> writer = registry.writers[path].lock();
    if (!writer) registry.writers[path] = writer = std::make_shared<Writer>(path);
    return writer;
  }
  explicit Writer(std::filesystem::path path) : path_(std::move(path)) {}

  void write(std::string text, base::Executor& task) {
    const std::lock_guard lock(mutex_);
    const bool queued = next_.has_value();
    next_ = std::move(text);
    if (!queued) task.post([self = shared_from_this()] { self->flush(); });
  }

  void flush() {
    const std::lock_guard writing(fileMutex_);
    std::unique_lock lock(mutex_);
    const std::optional<std::string> text = std::exchange(next_, std::nullopt);
    lock.unlock();
    // The server tells most of it again; not worth waiting for the disk after every handshake.
    if (!text || base::replaceFile(path_, *text, base::Durable::process)) return;
    base::logError("Config",
                   base::format("save config file to %s fail, errno:%d", path_.c_str(), errno));
  }

 private:
  struct Registry {
    std::mutex mutex;
    std::map<std::filesystem::path, std::weak_ptr<Writer>> writers;
  };

  const std::filesystem::path path_;
  std::mutex fileMutex_;
  std::mutex mutex_;
  std::optional<std::string> next_;
};

ConfigManager::ConfigManager(std::filesystem::path configPath, base::Deployment settings,
                             base::ExecutorPtr saveTask)
    : deployment(std::move(settings)),
      ipInfoCenter(appInfo, deployment),
      configPath_(std::move(configPath)),
      saveTask_(std::move(saveTask)),
      writer_(Writer::of(configPath_)) {
  commParameter.reportLogServer = deployment.text("log.server");
  commParameter.wifiAuthURL = deployment.text("portal.url");
  safeModeCfg.downloadURL = deployment.text("store.url");
}

ConfigManager::~ConfigManager() {
  writer_->flush();
}

bool ConfigManager::loadConfigFromFile() {
  writer_->flush();
  if (std::error_code error; !std::filesystem::exists(configPath_, error))
    return false;  // the first start
  const auto text = base::readFile(configPath_, 64 << 20);
  tinyxml2::XMLDocument document;
  if (!text || document.Parse(text->data(), text->size()) != tinyxml2::XML_SUCCESS) {
    base::logError("Config", base::format("read config file %s fail, %s", configPath_.c_str(),
                                          text ? document.ErrorName() : "unreadable"));
    return false;
  }
  const tinyxml2::XMLElement* const root = document.RootElement();
  if (!root) {
    qelError()("doc.RootElement is NULL!");
    return false;
  }
  deserializeFromXml(*this, *root);
  followDeployment();
  return true;
}

void ConfigManager::followDeployment() {
  base::Deployment before;
  for (const auto& [name, value] : deployed_) before.setText(name, value);
  const auto follow = [&](std::string& value, const char* name) {
    if (value == before.text(name)) value = deployment.text(name);
  };
  follow(commParameter.reportLogServer, "log.server");
  follow(commParameter.wifiAuthURL, "portal.url");
  follow(safeModeCfg.downloadURL, "store.url");
  if (!deployed_.empty()) ipInfoCenter.followDeployment(before);
}

void ConfigManager::saveConfigToFile() {
  ipInfoCenter.installedIpList();
  deployed_ = settingsThatAreCopied(deployment);
  tinyxml2::XMLDocument document;
  tinyxml2::XMLElement* const root = document.NewElement("config");
  document.InsertFirstChild(root);
  serializeToXml(*this, *root);
  tinyxml2::XMLPrinter printer;
  document.Print(&printer);
  writer_->write({printer.CStr(), static_cast<size_t>(printer.CStrSize() - 1)}, *saveTask_);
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
