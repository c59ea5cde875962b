#include "sdk/transfer/download/TZDownloadStrategyManager.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QUrl>

#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Text.h"
#include "sdk/transfer/download/DownloadLog.h"

using platform::logError;
using platform::logInfo;

namespace {

constexpr int32_t kFourthGeneration = 4;
constexpr int32_t kSecondGeneration = 2;

QString describe(const TZDownloadStrategyResult& result) {
  return QStringLiteral("%1 useHost:%2 host:%3 hostRegx:%4 apn:%5 ip:%6 port:%7")
      .arg(QString::number(result.selStrategyType), QString::number(result.useHost), result.host,
           result.hostRegx, QString::number(result.apn), result.ip(),
           result.ipItem ? result.ipItem->port : QString());
}

/// For steps that end without a result.
std::nullptr_t logNothingChosen(const char* why) {
  logInfo(kDownloadLog, QString::fromUtf8(why));
  return nullptr;
}

/// Walks { pattern: [ {...}, ... ] }; false when the text is anything else.
template <class Take>
bool readLists(const QString& json, const Take& take) {
  const QJsonObject root = platform::jsonObject(json.toUtf8());
  for (auto member = root.begin(); member != root.end(); ++member) {
    if (!member->isArray()) return false;
    for (const QJsonValue& element : member->toArray()) {
      if (!element.isObject()) return false;
      take(member.key(), element.toObject());
    }
  }
  return true;
}

DownloadAddresses::Items parseIpDict(const QString& json) {
  DownloadAddresses::Items items;
  const bool good = readLists(json, [&](const QString& pattern, const QJsonObject& element) {
    const auto item = std::make_shared<IPItem>();
    item->ip = platform::jsonText(element[QLatin1String("ip")]);
    item->port = platform::jsonText(element[QLatin1String("port")]);
    item->apn =
        static_cast<int32_t>(platform::jsonInteger(element[QLatin1String("apn")]).value_or(0));
    items[pattern].append(item);
  });
  if (!good) return {};
  // Networks of the fourth generation are served by what serves the second, unless told otherwise.
  for (auto& list : items) {
    std::shared_ptr<const IPItem> second;
    bool hasFourth = false;
    for (const auto& item : list) {
      if (item->apn == kSecondGeneration) second = item;
      hasFourth |= item->apn == kFourthGeneration;
    }
    if (!second || hasFourth) continue;
    const auto fourth = std::make_shared<IPItem>(*second);
    fourth->apn = kFourthGeneration;
    list.append(fourth);
  }
  return items;
}

}  // namespace

const std::shared_ptr<TZDownloadStrategyManager>& TZDownloadStrategyManager::shareInstance() {
  return base::shared<TZDownloadStrategyManager>();
}

TZDownloadStrategyManager::TZDownloadStrategyManager() {
  unArchiveStrategy();
}

void TZDownloadStrategyManager::setCarrierType(std::function<int32_t()> carrierType) {
  std::lock_guard lock(mutex_);
  carrierType_.swap(carrierType);
}

int32_t TZDownloadStrategyManager::carrierType() const {
  std::function<int32_t()> ask;
  {
    std::lock_guard lock(mutex_);
    ask = carrierType_;
  }
  return ask ? ask() : 0;
}

void TZDownloadStrategyManager::setDownloadDirectIP(const QString& json) {
  DownloadAddresses::Items items = parseIpDict(json);
  std::lock_guard lock(mutex_);
  lists_.direct.swap(items);
}

void TZDownloadStrategyManager::setDownloadBackupIP(const QString& json) {
  DownloadAddresses::Items items = parseIpDict(json);
  std::lock_guard lock(mutex_);
  lists_.backup.swap(items);
}

void TZDownloadStrategyManager::setDownloadPort(const QString& json) {
  QHash<QString, QStringList> ports;
  const bool good = readLists(json, [&](const QString& pattern, const QJsonObject& element) {
    const QString port = element[QLatin1String("port")].toVariant().toString();
    if (!port.isEmpty()) ports[pattern].append(port);
  });
  if (!good) ports.clear();
  std::lock_guard lock(mutex_);
  lists_.ports.swap(ports);
}

QString TZDownloadStrategyManager::getHostRegx(const QString& host) const {
  if (host.isEmpty()) return {};
  for (auto list = lists_.direct.begin(); list != lists_.direct.end(); ++list) {
    if (platform::matches(host, list.key())) return list.key();
  }
  return {};
}

TZDownloadStrategyManager::Context TZDownloadStrategyManager::getStrategyCtx(
    const QString& hostRegx, int32_t apn, int fileType) {
  if (hostRegx.isNull()) return nullptr;
  const QString key = QStringLiteral("%1_%2").arg(apn).arg(fileType);
  Context& context = hostApnStrategyCtxTable_[hostRegx][key];
  if (!context) {
    context = std::make_shared<TZDownloadStrategyContext>();
    context->hostRegxStr = hostRegx;
    context->apnType = apn;
    context->fileType = fileType;
  }
  return context;
}

TZDownloadStrategyResultPtr TZDownloadStrategyManager::choose(const QString& host, QString hostRegx,
                                                              int lastSelType, int fileType) {
  const int32_t apn = carrierType();
  std::unique_lock lock(mutex_);
  if (hostRegx.isNull()) hostRegx = getHostRegx(host);
  const Context context = getStrategyCtx(hostRegx, apn, fileType);
  const auto result = context ? context->getUseableStrategy(lastSelType, lists_)
                              : TZDownloadStrategyContext().getUseableStrategy(kStrategyBackup, {});
  lock.unlock();
  if (!context) logInfo(kDownloadLog, QStringLiteral("请求走域名策略"));
  result->host = host;
  result->hostRegx = hostRegx;
  result->apn = apn;
  if (base::logs(base::LogLevel::info)) {
    logInfo(kDownloadLog, QStringLiteral("命中策略 stategyType:") + describe(*result));
  }
  return result;
}

TZDownloadStrategyResultPtr TZDownloadStrategyManager::getStrategyWithUrl(const QString& url,
                                                                          int fileType) {
  if (url.isNull()) return logNothingChosen("请求url 为空, 返回空策略");
  return choose(platform::Url(url).host(), {}, kStrategyNone, fileType);
}

TZDownloadStrategyResultPtr TZDownloadStrategyManager::getStrategyWithPrevResult(
    const TZDownloadStrategyResultPtr& previous, int fileType) {
  if (!previous) return logNothingChosen("上一次策略为空，返回策略为空");
  logInfo(kDownloadLog, QStringLiteral("上一次策略类型:%1").arg(previous->selStrategyType));
  return choose(previous->host, previous->hostRegx, previous->selStrategyType, fileType);
}

TZDownloadStrategyManager::Context TZDownloadStrategyManager::contextOf(
    const TZDownloadStrategyResult& result) {
  const QString hostRegx = result.hostRegx.isNull() ? getHostRegx(result.host) : result.hostRegx;
  return getStrategyCtx(hostRegx, result.apn, result.fileType);
}

void TZDownloadStrategyManager::updateValidStrategy(const TZDownloadStrategyResultPtr& result) {
  if (!result) return logInfo(kDownloadLog, QStringLiteral("更新可用策略为空，直接返回"));
  {
    std::lock_guard lock(mutex_);
    const Context context = contextOf(*result);
    if (!context) return;
    context->updateValidStrategy(*result);
  }
  logInfo(kDownloadLog, QStringLiteral("已更新可用策略: strategyType:") + describe(*result));
}

void TZDownloadStrategyManager::updateInvalidStrategy(const TZDownloadStrategyResultPtr& result) {
  if (!result) return logInfo(kDownloadLog, QStringLiteral("更新不可用策略为空，直接返回"));
  {
    std::lock_guard lock(mutex_);
    const Context context = contextOf(*result);
    if (!context) return logInfo(kDownloadLog, QStringLiteral("更新不可用策略，无法找到域名匹配"));
    context->updateInvalidStrategy(*result);
  }
  logInfo(kDownloadLog, QStringLiteral("已更新不可用策略: strategyType:") + describe(*result));
}

void TZDownloadStrategyManager::updateIpConfig() {
  std::lock_guard lock(mutex_);
  for (const auto& contexts : hostApnStrategyCtxTable_) {
    for (const Context& context : contexts) context->updateIpConfig(lists_);
  }
}

QString TZDownloadStrategyManager::getCacheFile() {
  return platform::documentsFolder() + QStringLiteral("/DownloadStrategy.plist");
}

bool TZDownloadStrategyManager::archiveStrategy() {
  QByteArray bytes;
  {
    std::lock_guard lock(mutex_);
    QVariantMap table;
    for (auto host = hostApnStrategyCtxTable_.begin(); host != hostApnStrategyCtxTable_.end();
         ++host) {
      QVariantMap contexts;
      for (auto context = host->begin(); context != host->end(); ++context) {
        contexts[context.key()] = QVariant::fromValue<platform::RecordPtr>(*context);
      }
      table[host.key()] = contexts;
    }
    bytes = platform::Archive::write(QVariant(table));
  }
  const bool written = platform::files::replace(getCacheFile(), bytes);
  logInfo(kDownloadLog,
          written ? QStringLiteral("序列化策略表成功") : QStringLiteral("序列化策略表失败"));
  return written;
}

void TZDownloadStrategyManager::unArchiveStrategy() {
  const auto bytes = platform::files::read(getCacheFile(), 16 << 20);
  if (!bytes) return;
  const QVariant table =
      platform::Archive::read<TZDownloadStrategyContext, TZDownloadStrategyResult, IPItem>(*bytes);
  if (!table.isValid()) {
    platform::files::remove(getCacheFile());
    return logError(kDownloadLog, QStringLiteral("反序列化策略表失败 : the file is damaged"));
  }
  const QVariantMap hosts = table.toMap();
  for (auto host = hosts.begin(); host != hosts.end(); ++host) {
    const QVariantMap contexts = host->toMap();
    for (auto each = contexts.begin(); each != contexts.end(); ++each) {
      const auto context =
          std::dynamic_pointer_cast<TZDownloadStrategyContext>(each->value<platform::RecordPtr>());
      if (context) hostApnStrategyCtxTable_[host.key()][each.key()] = context;
    }
  }
  logInfo(kDownloadLog, QStringLiteral("反序列化策略表成功"));
}
