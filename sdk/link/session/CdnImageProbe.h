#pragma once

#include <functional>
#include <memory>

#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/runtime/CXPHttpClient.h"

class QelContext;

namespace qel {

/// Fetches a small picture over plain HTTP to learn whether the network reaches anything at all. On
/// the SDK task; silent once it is gone.
class CdnImageProbe : private IHttpClientSink, public std::enable_shared_from_this<CdnImageProbe> {
 public:
  /// 0 for a picture, else what went wrong.
  using Done = std::function<void(int result)>;

  CdnImageProbe(QelContext* context, base::Millis receiveTimeout, Done done);
  void start();

  static constexpr int kNotAPicture = QelErrorCode::UnpackError;
  static constexpr int kNoData = QelErrorCode::NoBusinessData;

 private:
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override;

  QelContext* const context_;
  const Done done_;
  CXPHttpClient client_;
};

}  // namespace qel
