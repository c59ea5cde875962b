#pragma once

#include <QString>

/// Where the open platform is reached. Any thread.
namespace openplatform {

enum class Service {
  api,
  graph,
  login,
  policy,
  share,
  widget,
  mobileWeb,
  presence,
  report,
  social
};

/// The deployment names a service's origin under "openplatform.NAME", or that of all under
/// "openplatform.url". Null when it names none.
QString address(Service service, const QString& path);
/// "https://" before the text; "http://" only where that leads to the local cloud.
QString secureAddress(const QString& withoutScheme);
/// The messenger's web host. It is never asked: it marks the links that bring results back.
QString callbackHost();
/// The scheme by which the platform's pages and apps reach the app with this id.
QString ownScheme(const QString& appId);

}  // namespace openplatform
