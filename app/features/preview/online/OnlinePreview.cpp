#include "app/features/preview/online/OnlinePreview.h"

#include <QUrl>

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileUtils.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr int kHttpPort = 80;

/// For between single quotes in a script.
QString escaped(const QString& text) {
  QString result;
  for (const QChar each : text) {
    const bool isHarmless = each >= u' ' && !QStringView(u"'\"\\<\u2028\u2029").contains(each);
    result += isHarmless ? QString(each) : QString::asprintf("\\u%04x", each.unicode());
  }
  return result;
}

/// The server's setting reads "file type|page name".
std::optional<OnlinePreview> previewOf(const QString& name, const QVariantMap& data) {
  const QString setting = ZVFileUtils::onlinePrevewConf(name).toString();
  if (!setting.contains('|')) return std::nullopt;
  return OnlinePreview{.domain = data["ip"].toString(),
                       .port = data["port"].toString(),
                       .fileType = setting.section('|', 0, 0),
                       .pageName = setting.section('|', 1),
                       .downloadKey = data["key"].toByteArray(),
                       .cookie = data["cookie"].toString()};
}

}  // namespace

void OnlinePreview::fetch(const ZelvarFilePtr& file, Answer answer) {
  const auto arrived = platform::onMain([=](const QVariantMap& data, const platform::Error& error) {
    const auto preview = error ? std::nullopt : previewOf(file->name(), data);
    const QString shown = preview ? preview->masked().initScript({}) : QString::number(error.code);
    platform::logDebug(kModuleView, "当前的信息是" + shown);
    answer(preview, error);
  });
  const auto& sdk = base::shared<ZelvarSDK>();
  if (!file->isShare()) return sdk->checkPreviewFile(file, arrived);
  sdk->previewShareAlbumFile(file, file->shareCreaterUin(), file->shareRootDirKey(), arrived);
}

QString OnlinePreview::pageUrl() const {
  return QString("http://%1:%2/vlt_doc_previewer/%3").arg(domain, port, pageName);
}

bool OnlinePreview::isOnServer(const QString& url) const {
  const QUrl asked(pageUrl());
  const QUrl shown(url);
  return !shown.host().isEmpty() && shown.scheme() == asked.scheme() &&
         shown.host() == asked.host() && shown.port(kHttpPort) == asked.port(kHttpPort);
}

QString OnlinePreview::initScript(const QString& path) const {
  const QString folder = path.isEmpty() ? QString() : " path:'" + escaped(path) + '\'';
  return QString(
             "qpreview.onClientResponse('init',"
             "{domain:'%1',port:'%2',fileType:'%3',downloadkey:'%4',cookie:'%5',%6})")
      .arg(escaped(domain), escaped(port), escaped(fileType),
           QString::fromLatin1(downloadKey.toHex()), escaped(cookie), folder);
}

OnlinePreview OnlinePreview::masked() const {
  OnlinePreview result = *this;
  result.downloadKey.clear();
  result.cookie = "***";
  return result;
}
