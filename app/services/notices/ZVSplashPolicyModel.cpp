#include "app/services/notices/ZVSplashPolicyModel.h"

#include <QDir>

#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileManager.h"
#include "base/Clock.h"

void ZVSplashPolicyModel::setExtdata(const QVariantMap& extdata) {
  constexpr int64_t kHour = 3600;
  ZVAdvenoModel::setExtdata(extdata);
  serverUrl = extText("image_1242_2208");
  if (serverUrl.isEmpty()) serverUrl = extText("image_1080_1920");
  targetUrl = extText("link");
  showDurationInMs = extNumber("flashscreentime");
  startTime = base::clock().wallSeconds() - kHour;
  endTime = startTime + 24 * kHour;
  boardid = kBoard;
}

QString ZVSplashPolicyModel::localPath() const {
  return QDir(ZVFileManager::splashScreenPath())
      .filePath(QStringLiteral("splashscreen_2428_%1.png").arg(hashString(serverUrl)));
}

const platform::RecordTable& ZVSplashPolicyModel::fields() {
  using platform::field;
  using Self = ZVSplashPolicyModel;
  static const auto table = platform::RecordTable::of<Self>(
      "ZVSplashPolicyModel", &ZVAdvenoModel::fields(),
      {field<&Self::serverUrl>("serverUrl"), field<&Self::targetUrl>("targetUrl"),
       field<&Self::showDurationInMs>("showDurationInMs"), field<&Self::startTime>("startTime"),
       field<&Self::endTime>("endTime"), field<&Self::iShowCount>("iShowCount"),
       field<&Self::iClickCount>("iClickCount")});
  return table;
}
