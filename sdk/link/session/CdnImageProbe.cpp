#include "sdk/link/session/CdnImageProbe.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelImage.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace qel {

namespace {

/// Anybody on the way may answer.
constexpr size_t kLargestPicture = 1 << 20;

}  // namespace

CdnImageProbe::CdnImageProbe(QelContext* context, base::Millis receiveTimeout, Done done)
    : context_(context), done_(std::move(done)), client_(context->task) {
  client_.SetRequestTimeout(base::Millis(20'000), receiveTimeout, 1);
  client_.SetUseProxy(context->useHttpProxy);
  client_.SetLargestBuffer(kLargestPicture);
}

void CdnImageProbe::start() {
  client_.SetSink(std::shared_ptr<IHttpClientSink>(shared_from_this(), this));
  const std::string url = context_->configManager->deployment.text("cdn.image");
  if (!client_.DownloadToBuffer(url)) done_(static_cast<int>(HttpResult::badRequest));
}

void CdnImageProbe::OnDownloadComplete(IHttpClient& client, HttpResult result) {
  const auto self = shared_from_this();
  const std::string& picture = client.GetDownloadedBuffer();
  const int code = result != HttpResult::success ? static_cast<int>(result)
                   : picture.empty()             ? kNoData
                   : QelImage(picture).isPng()   ? 0
                                                 : kNotAPicture;
  if (code == 0) {
    qelInfo()("拉取CDN图片成功, data.size:%zu", picture.size());
  } else {
    qelError()("拉取CDN图片失败，code:%d, httpCode:%u, data.size:%zu", code, client.GetStatusCode(),
               picture.size());
  }
  done_(code);
}

}  // namespace qel
