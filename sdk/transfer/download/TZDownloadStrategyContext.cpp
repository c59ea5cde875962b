#include "sdk/transfer/download/TZDownloadStrategyContext.h"

#include <algorithm>

#include "base/RandomSource.h"
#include "sdk/transfer/download/DownloadLog.h"

namespace {

void logChoice(const QString& text) {
  platform::logInfo(kDownloadLog, text);
}

}  // namespace

const platform::RecordTable& TZDownloadStrategyContext::fields() {
  using Self = TZDownloadStrategyContext;
  using platform::field;
  static const auto table = platform::RecordTable::of<Self>(
      "TZDownloadStrategyContext", nullptr,
      {field<&Self::apnType>("apnType"), field<&Self::fileType>("fileType"),
       field<&Self::hostRegxStr>("hostRegxStr"), field<&Self::invalidIpList>("invalidIpList"),
       field<&Self::invalidPortList>("invalidPortList"),
       field<&Self::recentUseableResult>("recentUseableResult")});
  return table;
}

TZDownloadStrategyResultPtr TZDownloadStrategyContext::getUseableStrategy(
    int lastSelType, const DownloadAddresses& lists) {
  int first = lastSelType + 1;
  if (lastSelType == kStrategyDomain) {
    logChoice(QStringLiteral("域名策略失败，清空不可用ip列表，从最近可用策略开始选择"));
    invalidIpList.clear();
    first = kStrategyRecent;
  }
  for (int type = first; type <= kStrategyBackup; ++type) {
    if (const auto result = tryType(type, lists)) {
      result->selStrategyType = type;
      return result;
    }
  }
  const auto domain = std::make_shared<TZDownloadStrategyResult>();
  domain->useHost = true;
  domain->fileType = static_cast<int>(fileType);
  domain->selStrategyType = kStrategyDomain;
  return domain;
}

TZDownloadStrategyResultPtr TZDownloadStrategyContext::tryType(int type,
                                                               const DownloadAddresses& lists) {
  if (type == kStrategyRecent) return recent();
  const bool isOptimal = type == kStrategyOptimal;
  const auto result = chooseFrom(isOptimal ? lists.direct : lists.backup, lists);
  if (!result) return nullptr;
  logChoice((isOptimal ? QStringLiteral("最优ip策略") : QStringLiteral("备份ip策略")) +
            QStringLiteral("，取得IP:%1 port:%2 hostRegx:%3 apn:%4")
                .arg(result->ip(), result->ipItem->port, hostRegxStr, QString::number(apnType)));
  return result;
}

/// A copy: a running download keeps what it was given, whatever works for others meanwhile.
TZDownloadStrategyResultPtr TZDownloadStrategyContext::recent() const {
  if (!recentUseableResult || (!recentUseableResult->useHost && !recentUseableResult->ipItem)) {
    return nullptr;
  }
  auto copy = std::make_shared<TZDownloadStrategyResult>(*recentUseableResult);
  if (copy->ipItem) copy->ipItem = std::make_shared<IPItem>(*copy->ipItem);
  return copy;
}

TZDownloadStrategyResultPtr TZDownloadStrategyContext::chooseFrom(
    const DownloadAddresses::Items& items, const DownloadAddresses& lists) {
  QList<std::shared_ptr<const IPItem>> usable = items.value(hostRegxStr);
  usable.removeIf([this](const auto& item) {
    return item->apn != apnType || item->ip.isEmpty() || invalidIpList.contains(item->ip);
  });
  if (usable.isEmpty()) return nullptr;
  const auto chosen =
      usable[static_cast<qsizetype>(base::random().below(static_cast<uint64_t>(usable.size())))];
  auto result = std::make_shared<TZDownloadStrategyResult>();
  result->ipItem = std::make_shared<IPItem>(*chosen);
  result->fileType = static_cast<int>(fileType);
  if (const QString port = getMultiPort(lists); !port.isEmpty()) {
    logChoice(QStringLiteral("取得端口 port:%1 hostRegx:%2 apn:%3")
                  .arg(port, hostRegxStr, QString::number(apnType)));
    result->ipItem->port = port;
  }
  return result;
}

/// A port that has not failed; when all have, they are tried again from the first.
QString TZDownloadStrategyContext::getMultiPort(const DownloadAddresses& lists) {
  const QStringList ports = lists.ports.value(hostRegxStr);
  if (ports.isEmpty()) return {};
  for (const QString& port : ports) {
    if (!invalidPortList.contains(port)) return port;
  }
  logChoice(QStringLiteral("重置无效端口列表 hostRegx:%1 apn:%2").arg(hostRegxStr).arg(apnType));
  invalidPortList.clear();
  return ports.first();
}

void TZDownloadStrategyContext::updateValidStrategy(const TZDownloadStrategyResult& result) {
  if (result.apn == apnType) {
    const auto recent = std::make_shared<TZDownloadStrategyResult>();
    recent->useHost = result.useHost;
    recent->fileType = result.fileType;
    if (!result.useHost && result.ipItem) {
      recent->ipItem = std::make_shared<IPItem>(*result.ipItem);
      recent->ipItem->apn = apnType;
    }
    recentUseableResult = recent;
    logChoice(result.useHost ? QStringLiteral("最近可用为域名") : QStringLiteral("最近可用为ip"));
    logChoice(
        QStringLiteral("最近可用IP策略已更新 host:%1 hostRegx:%2 useHost:%3 apn:%4 ip:%5 port:%6")
            .arg(result.host, hostRegxStr, QString::number(result.useHost),
                 QString::number(apnType), recent->ip(),
                 recent->ipItem ? recent->ipItem->port : QString()));
  } else {
    logChoice(QStringLiteral("最近可用ip策略，更新可用策略apn不一致，直接返回 result.apn:%1 "
                             "result.hostRegx:%2 self.apn:%3 self.hostRegx:%4")
                  .arg(QString::number(result.apn), result.hostRegx, QString::number(apnType),
                       hostRegxStr));
  }
  if (result.useHost || !result.ipItem) return;
  invalidIpList.remove(result.ipItem->ip);
  invalidPortList.remove(result.ipItem->port);
}

void TZDownloadStrategyContext::updateInvalidStrategy(const TZDownloadStrategyResult& result) {
  if (result.useHost || !result.ipItem) return;
  if (!result.ipItem->ip.isEmpty()) invalidIpList.insert(result.ipItem->ip);
  if (!result.ipItem->port.isEmpty()) invalidPortList.insert(result.ipItem->port);
}

void TZDownloadStrategyContext::updateIpConfig(const DownloadAddresses& lists) {
  if (!recentUseableResult || recentUseableResult->ip().isEmpty()) return;
  const auto named = [&](const DownloadAddresses::Items& items) {
    const auto list = items.value(hostRegxStr);
    return std::any_of(list.begin(), list.end(),
                       [&](const auto& item) { return item->ip == recentUseableResult->ip(); });
  };
  if (!named(lists.direct) && !named(lists.backup)) recentUseableResult = nullptr;
}
