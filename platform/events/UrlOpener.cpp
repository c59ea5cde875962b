#include "platform/events/UrlOpener.h"

#include <algorithm>

#include "platform/events/Application.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {
namespace {

constexpr qsizetype kMostRemembered = 100;

}  // namespace

void UrlOpener::install(const QString& scheme, Program program) {
  if (program) {
    programs_.insert(scheme.toLower(), std::move(program));
  } else {
    programs_.remove(scheme.toLower());
  }
}

bool UrlOpener::canOpen(const Url& url) const {
  return programs_.contains(url.scheme().toLower()) || isOwn(url);
}

bool UrlOpener::open(const Url& url) {
  if (!canOpen(url)) return false;
  opened_ << url;
  if (opened_.size() > kMostRemembered) opened_.removeFirst();
  Program program = programs_.value(url.scheme().toLower());
  if (!program) program = [](const Url& own) { Application::shared()->openUrl(own); };
  Queue::main().async([program = std::move(program), url] { program(url); });
  return true;
}

bool UrlOpener::isOwn(const Url& url) {
  const QVariantList types = Bundle::main()->value("CFBundleURLTypes").toList();
  return std::any_of(types.begin(), types.end(), [&](const QVariant& type) {
    return type.toMap()
        .value("CFBundleURLSchemes")
        .toStringList()
        .contains(url.scheme(), Qt::CaseInsensitive);
  });
}

}  // namespace platform
