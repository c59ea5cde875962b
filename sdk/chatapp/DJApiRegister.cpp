#include "sdk/chatapp/DJApiRegister.h"

#include <mutex>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/chatapp/analytics/YELKGX.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"

using platform::Bundle;

namespace {

constexpr qsizetype kLongestDescription = 1024;

QByteArray icon(const Bundle& bundle) {
  const QVariant list = bundle.value("CFBundleIconFiles");
  const QString single = bundle.text("CFBundleIconFile");
  const QString chosen =
      list.isValid() || single.isNull() ? DJApiRegister::iconName(list.toStringList()) : single;
  for (const QString& name : {chosen, QStringLiteral("Icon.png")}) {
    if (const auto bytes = platform::files::read(bundle.folder() + '/' + name)) return *bytes;
  }
  return {};
}

QVariantMap buildAppDictionary(const QString& appId, const QVariantMap& previous) {
  const Bundle& bundle = *Bundle::main();
  const QString now = QString::number(static_cast<uint32_t>(base::clock().wallSeconds()));
  const QString displayName = bundle.text("CFBundleDisplayName");
  QVariantMap entry{
      {"appID", appId},
      {"appIdentifier", bundle.text("CFBundleIdentifier")},
      {"appName", displayName.isEmpty() ? bundle.text("CFBundleName") : displayName},
      {"appIcon", icon(bundle)},
      {"firstLaunchTime", previous.value("firstLaunchTime", now)},
      {"laststLaunchTime", now},
  };
  entry.removeIf([](QVariantMap::iterator field) { return platform::isNone(*field); });
  return entry;
}

/// Reads and writes the list of all apps, one registration at a time.
void putEntry(const QString& appId, const QString& description) {
  struct List {
    std::mutex mutex;
  };
  const std::lock_guard lock(base::shared<List>()->mutex);
  const platform::Pasteboard board(DJApiRegister::kPasteboardName);
  QVariantMap apps = GabbloApiUtil::dictionaryOn(board);
  QVariantMap entry = buildAppDictionary(appId, apps.value(appId).toMap());
  if (!description.isEmpty() && description.size() <= kLongestDescription) {
    entry["appDescriptionSDK"] = description;
  }
  apps[appId] = entry;
  if (!GabbloApiUtil::putDictionary(board, apps)) {
    base::logWarning("ChatApp", "the app's registration cannot be written");
  }
}

}  // namespace

void DJApiRegister::registerApp(const QString& appId, const QString& description) {
  YELKGX::startWithAppkey(appId);
  platform::Queue::global().async([=] { putEntry(appId, description); });
}

QString DJApiRegister::iconName(const QStringList& iconFiles) {
  const bool is2x = GabbloApiUtil::is2xScreen();
  if (iconFiles.isEmpty()) return is2x ? "Icon@2x.png" : "Icon.png";
  const auto fitting = std::ranges::find_if(
      iconFiles, [is2x](const QString& name) { return name.contains("@2x") == is2x; });
  return fitting == iconFiles.end() ? iconFiles.last() : *fitting;
}
