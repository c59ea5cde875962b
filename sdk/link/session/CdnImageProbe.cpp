#include "sdk/link/session/CdnImageProbe.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace qel {

namespace {

bool isPng(std::string_view data) {
  return data.size() >= 24 && data.starts_with("\x89PNG\r\n\x1A\n");
}

}  // namespace

CdnImageProbe::CdnImageProbe(QelContext* context, base::Millis receiveTimeout, Done done)
    : context_(context), done_(std::move(done)), client_(context->task) {
  client_.SetRequestTimeout(base::Millis(20'000), receiveTimeout, 1);
  client_.SetUseProxy(context->useHttpProxy);
}

void CdnImageProbe::start() {
  client_.SetSink(std::shared_ptr<IHttpClientSink>(shared_from_this(), this));
  const std::string url = context_->configManager->deployment.text("cdn.image");
  if (!client_.DownloadToBuffer(url)) done_(static_cast<int>(HttpResult::badRequest));
}

void CdnImageProbe::OnDownloadComplete(IHttpClient& client, HttpResult result) {
  const auto self = shared_from_this();
  const std::string& picture = client.GetDownloadedBuffer();
  if (result != HttpResult::success) return done_(static_cast<int>(result));
  if (picture.empty()) return done_(kNoData);
  done_(isPng(picture) ? 0 : kNotAPicture);
}

}  // namespace qel
