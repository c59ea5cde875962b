#include "app/shell/links/ZVSchemeHandler.h"

#include "app/common/LogModules.h"
#include "app/common/text/Links.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/Features.h"
#include "app/shell/Masked.h"
#include "app/shell/ShownPage.h"
#include "app/shell/prompts/ZVUpgradeManager.h"
#include "platform/events/Application.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"

using platform::Url;

namespace {

ZVTransitionType transitionOf(const ui::ViewController& page, const QVariantMap& params) {
  if (params.contains(kVcTransitionKey)) {
    return static_cast<ZVTransitionType>(params[kVcTransitionKey].toInt());
  }
  const auto* const linkPage = dynamic_cast<const ZVSchemeHandlerDelegate*>(&page);
  return linkPage ? linkPage->transitionType() : ZVTransitionType::push;
}

/// Invalid unless it is plain text or an http or https address: "file:" and "javascript:" would run
/// with the app's own files and cookies.
QVariant webContent(const QVariant& value) {
  const bool isUrl = value.metaType() == QMetaType::fromType<Url>();
  QString text = value.toString();
  if (!isUrl && isPlainText(text)) return value;
  if (text.startsWith("www")) text.prepend("http://");
  const Url url = isUrl ? value.value<Url>() : Url(text);
  const QString scheme = url.scheme().toLower();
  return scheme == "http" || scheme == "https" ? QVariant::fromValue(url) : QVariant();
}

void suggestUpdate() {
  ui::Question{
      .title = "请更新至最新版本", .message = "当前版本暂不支持打开该链接", .button = "更新"}
      .ask(ZVUpgradeManager::updateApplication);
}

}  // namespace

void ZVSchemeHandler::showReturnSpinner() {
  constexpr double kSeconds = 0.8;
  ZVMessageTip::loading();
  platform::Queue::main().after(kSeconds, [] { ZVMessageTip::hide(true); });
}

bool ZVSchemeHandler::openURL(const IncomingLink& link) const {
  const QString shown = shell::masked(link.url);
  platform::logInfo(kModuleNone,
                    QString("start openurl %1, fromlaunch: %2").arg(shown).arg(link.isFromLaunch));
  if (appSupportsUrlScheme(link.url.scheme())) {
    if (openHost(link.url.host(), dictionaryWithURL(link))) return true;
  } else if (!appSupportsUrlScheme(link.url.scheme().toLower()) && !link.url.isFile()) {
    // The phone ignores case: it would hand "ZELVAR:" back to us for ever, and open "FILE:".
    if (platform::Application::shared()->urlOpener().open(link.url)) return true;
  }
  if (ZVUpgradeManager::hasaNewVersion()) platform::Queue::main().async(suggestUpdate);
  platform::logError(kModuleNone, "OpenURL打开失败" + shown);
  return false;
}

bool ZVSchemeHandler::appSupportsUrlScheme(const QString& scheme) {
  const QVariantList types = platform::Bundle::main()->value("CFBundleURLTypes").toList();
  return std::ranges::any_of(types, [&](const QVariant& type) {
    return type.toMap().value("CFBundleURLSchemes").toStringList().contains(scheme);
  });
}

QVariantMap ZVSchemeHandler::parseQuery(const QString& query) {
  QVariantMap params;
  const auto pairs = stingToDictionaryWithInnerGlueUTF8Decode(query, "=", "&", true);
  for (auto pair = pairs.begin(); pair != pairs.end(); ++pair) params[pair.key()] = pair.value();
  return params;
}

QVariantMap ZVSchemeHandler::dictionaryWithURL(const IncomingLink& link) {
  QVariantMap params = parseQuery(link.url.query());
  params.insert(link.options);
  params[kZVOpenUrlKey] = QVariant::fromValue(link.url);
  return params;
}

bool ZVSchemeHandler::openHost(const QString& host, QVariantMap params) {
  // The save page moves the file that it is given.
  params.remove(kFilePathKey);
  if (host == "web") {
    const QVariant content = webContent(params.value(kWebUrlKey));
    if (!content.isValid()) return false;
    params[kWebUrlKey] = content;
  }
  return openHostUnchecked(host, params);
}

bool ZVSchemeHandler::openHostUnchecked(const QString& host, const QVariantMap& params) {
  const auto& hosts = shell::features().linkHosts;
  const auto row = hosts.find(host);
  const auto isGiven = [&](const QString& key) { return params.contains(key); };
  if (row == hosts.end() || !std::ranges::all_of(row->requiredParams, isGiven)) return false;
  const shell::LinkTarget target = row->open(params);
  if (!target.page) return target.isDone;
  return shell::openPage(target.page, transitionOf(*target.page, params));
}
