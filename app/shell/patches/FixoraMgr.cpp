#include "app/shell/patches/FixoraMgr.h"

#include "app/common/LogModules.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Process.h"
#include "base/Text.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/net/HttpClient.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/patch/package/SignedPackage.h"

namespace files = platform::files;
using platform::deploymentText;
using platform::Queue;

namespace {

constexpr int kEveryStart = 1;
constexpr int kOncePerVersion = 2;
const QString kLeftOutKey = QStringLiteral("patch_left_out");

/// Calls back on the global queue, with no bytes after any failure.
void fetch(const QString& address, std::function<void(const QByteArray& body)> done) {
  if (!platform::isTrustedUrl(address)) return Queue::global().async([done] { done({}); });
  platform::HttpClient().fetch(
      {.url = address, .headers = {{"Cache-Control", "no-cache"}}, .followRedirects = false},
      [done](const platform::HttpResponse& response, const platform::Error& error) {
        done(!error && response.status == 200 ? response.body : QByteArray());
      },
      Queue::global(), patch::kMaxPackageSize);
}

QString clientVersion() {
  const auto& bundle = platform::Bundle::main();
  return bundle->text("CFBundleShortVersionString") + '.' + bundle->text("CFBundleVersion");
}

int64_t getCurrentUin() {
  const int64_t uin = ZVUserManager::sharedInstance()->uin();
  return uin != 0 ? uin : ZVLoginManager::lastestUid().toLongLong();
}

/// Empty for a name that is no plain file name, and for a file that is missing or not UTF-8.
QString readScript(shell::InstalledPackage::Reader& reader, const QString& name) {
  if (files::safeName(name) != name) return {};
  const QByteArray bytes = reader.read("patch/" + name).value_or(QByteArray());
  return base::isUtf8(bytes.toStdString()) ? QString::fromUtf8(bytes) : QString();
}

}  // namespace

const std::shared_ptr<FixoraMgr>& FixoraMgr::sharedInstance() {
  const auto& manager = base::shared<FixoraMgr>();
  Fixora::shareInstance()->setDelegate(manager);
  return manager;
}

FixoraMgr::FixoraMgr()
    : pathToPatchZip_(platform::documentsFolder() + "/fixora/zip"),
      package_(platform::documentsFolder() + "/fixora/src") {
  platform::logDebug(kModuleFixora, "fixora directory: " + package_.folder());
  files::createFolder(pathToPatchZip_);
  files::createFolder(package_.folder());
}

QString FixoraMgr::checkAddress() const {
  return QString("%1?qver=%2&hver=%3&biz=%4&pf=2&uin=%5&osrelease=%6")
      .arg(deploymentText("patch.url"), clientVersion(), QString::number(localVersion()),
           deploymentText("patch.biz"), QString::number(getCurrentUin()),
           platform::DeviceFacts::current().systemVersion);
}

void FixoraMgr::checkUpdate(CheckCallback callback) {
  if (isUpdating_.exchange(true)) return Queue::main().async([callback] { callback({}, {}); });
  const QString request = checkAddress();
  platform::logDebug(kModuleFixora, "fixora check update url:" + request);
  fetch(request, [this, callback](const QByteArray& body) {
    const QString address = addressOffered(body);
    const QString answer = body.isEmpty() ? QString() : QString::fromUtf8(body);
    isUpdating_ = false;
    Queue::main().async([=] { callback(address, answer); });
  });
}

QString FixoraMgr::addressOffered(const QByteArray& answer) {
  const QJsonObject fields = platform::jsonObject(answer);
  const auto number = [&](const char* name) {
    return platform::jsonInteger(fields[name]).value_or(0);
  };
  if (number("r") != 0) return {};
  const bool isWithdrawn = number("expire") != 0;
  if (isWithdrawn) removePatch();
  if (number("type") > 0 && localVersion() < number("version"))
    return platform::jsonText(fields["url"]);
  if (isWithdrawn) Fixora::shareInstance()->resetAllPatch(false, false);
  return {};
}

void FixoraMgr::download(const QString& address, std::function<void(bool)> callback) {
  fetch(address,
        [this, callback](const QByteArray& body) { callback(!body.isEmpty() && install(body)); });
}

bool FixoraMgr::install(const QByteArray& archive) {
  const std::lock_guard lock(mutex_);
  const QString path = pathToPatchZip_ + "/tmp.zip";
  if (files::createFolder(pathToPatchZip_) && files::replace(path, archive) &&
      package_.install(path))
    return true;
  platform::logError(kModuleFixora, "refused a package that is unsigned, damaged or not newer");
  return false;
}

QString FixoraMgr::readPatch() {
  platform::logDebug(kModuleFixora, "fixora start readPatch");
  const std::lock_guard lock(mutex_);
  const auto& defaults = platform::UserDefaults::standard();
  if (defaults->integer(kLeftOutKey) == localVersion()) return "";
  const QString onceKey = QString("patch_once_%1").arg(localVersion());
  shell::InstalledPackage::Reader reader(package_);
  const QVariantList list =
      platform::PropertyList::read(reader.read("patch.plist").value_or(QByteArray())).toList();

  const auto typeOf = [](const QVariant& entry) { return entry.toMap().value("type").toInt(); };
  const auto join = [&](bool withOnceScripts) {
    QString text = "";
    for (const QVariant& entry : list) {
      const int type = typeOf(entry);
      if (type == kEveryStart || (type == kOncePerVersion && withOnceScripts))
        text += readScript(reader, entry.toMap().value("name").toString());
      text += '\n';
    }
    return text;
  };
  const bool isOnceDue =
      !defaults->boolean(onceKey) && std::ranges::count(list, kOncePerVersion, typeOf) > 0;
  const QString text = join(isOnceDue);
  if (reader.isDamaged()) {
    // Without it the next check fetches the package again.
    platform::logError(kModuleFixora,
                       "the installed package has lost its signature and is removed");
    removePatch();
    return "";
  }
  // While the disk refuses the mark they wait, or they would run at every start.
  return isOnceDue && !defaults->set(onceKey, true) ? join(false) : text;
}

void FixoraMgr::leaveOut(int64_t version) {
  platform::logError(kModuleFixora, QString("version %1 runs no more").arg(version));
  platform::UserDefaults::standard()->set(kLeftOutKey, qlonglong{version});
}

void FixoraMgr::removePatch() {
  const std::lock_guard lock(mutex_);
  files::remove(package_.folder());
  files::remove(pathToPatchZip_);
}

void FixoraMgr::FixoraException(const QString& message, int64_t exceptionType) {
  platform::logError(kModuleFixora,
                     QString("exception(%1: %2").arg(QString::number(exceptionType), message));
}
