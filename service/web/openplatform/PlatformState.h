#pragma once

#include <QJsonObject>
#include <deque>

#include "service/common/ReportFolder.h"
#include "service/web/Responses.h"
#include "service/web/Web.h"

namespace service::openplatform {

inline constexpr auto kOpenId = "KXUSER0001";
inline constexpr auto kCallbackHost = "open.kx.test";

/// The tokens that the open platform has given out since its start, and what it was sent. Any
/// thread.
class PlatformState : public std::enable_shared_from_this<PlatformState> {
 public:
  explicit PlatformState(std::filesystem::path folder) : received_(std::move(folder)) {}

  /// An authorisation's answer. Anybody gets one: it opens nothing of the cloud.
  QJsonObject grant();
  /// The handler, for requests with one of our tokens.
  Web::Handler authorised(Web::Handler handler);
  bool keep(const std::string& text);

 private:
  bool knows(const std::string& token);

  ReportFolder received_;
  std::mutex mutex_;
  std::deque<std::string> tokens_;
};

/// Of the query, a form or a multipart body.
std::map<std::string, std::string> fieldsOf(const base::HttpRequest& request);
/// With "ret" 0.
base::HttpResponse success(QJsonObject object = {});

}  // namespace service::openplatform
