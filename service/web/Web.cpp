#include "service/web/Web.h"

#include "base/Log.h"
#include "service/web/Services.h"

namespace service {
namespace {

/// Whether a page asks for something to show or play. A note from anywhere can name any address for
/// that, and the client's own pages would make the cloud act on it.
bool isMedia(const base::HttpRequest& request) {
  const std::string use = request.header("Sec-Fetch-Dest");
  return use == "image" || use == "video" || use == "audio";
}

constexpr const WebService* kServices[] = {
    &kCrashCollector,  &kStatistics,   &kChatEventCollector, &kChatPlatform,
    &kChatAuthPages,   &kOpenPlatform, &kOperations,         &kProductPages,
    &kProductPictures, &kSharePage,    &kOfficePages,        &kPatches,
    &kAvatars,
};

}  // namespace

void Web::describe(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("web.origin", origin);
  // Where visitorOf() is asked: the first parts of the paths.
  deployment.setText("web.signed_in", "mobile,share-links");
  // Logins fetch a web key for each.
  deployment.setText("web.domain", "cloud.test");
  deployment.setText("web.social-domain", "social.test");
  for (const WebService* const service : kServices) {
    if (service->describe) service->describe(deployment, origin);
  }
}

Web::Web(Context context) : context_(std::move(context)) {
  for (const WebService* const service : kServices) service->add(*this);
}

void Web::add(const std::string& path, Handler handler, SenderOf senderOf) {
  pages_.insert_or_assign(path, Page{path, std::move(handler), std::move(senderOf)});
}

void Web::addForBrowsers(const std::string& path, Handler handler) {
  pages_.insert_or_assign(path, Page{path, std::move(handler), {}, true});
}

std::optional<uint64_t> Web::senderOf(const base::HttpRequest& head) const {
  const Page* const page = find(head.path());
  return page && page->senderOf ? page->senderOf(head) : std::nullopt;
}

bool Web::isForBrowsers(const std::string& path) const {
  const Page* const page = find(path);
  return page && page->isForBrowsers;
}

const Web::Page* Web::find(const std::string& path) const {
  // The path itself, then each folder above it but the topmost.
  std::string key = path;
  do {
    if (const auto found = pages_.find(key); found != pages_.end()) return &found->second;
    key.resize(key.rfind('/', key.size() - 2) + 1);
  } while (key.size() > 1);
  return nullptr;
}

base::HttpResponse Web::answer(const base::HttpRequest& request) const {
  const Page* const page = find(request.path());
  if (!page || (isMedia(request) && !page->isForBrowsers)) return {.status = 404};
  try {
    return page->handler(request);
  } catch (const std::exception& failure) {
    // Whole addresses may hold keys.
    base::logError("web", page->path + ": " + failure.what());
    return {.status = 500};
  }
}

}  // namespace service
