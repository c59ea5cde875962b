#include "service/web/Patches.h"

#include <QTemporaryDir>
#include <set>

#include "base/Clock.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/link/log/QelZip.h"
#include "sdk/patch/package/SignedPackage.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace fs = std::filesystem;
using platform::SigningKey;

namespace service {
namespace {

constexpr auto kCheckPath = "/offline/check";
constexpr auto kPackagePath = "/offline/package";
constexpr int kBusinessId = 1002;
constexpr int kCheckMinutes = 30;

void write(const fs::path& path, std::string_view bytes) {
  if (!base::replaceFile(path, bytes)) throw std::runtime_error("cannot write " + path.string());
}

int64_t numberIn(std::string_view text) {
  return base::toNumber<int64_t>(text).value_or(0);
}

std::set<fs::path> filesIn(const fs::path& folder, const char* extension) {
  std::set<fs::path> found;
  std::error_code missing;
  for (const auto& entry : fs::directory_iterator(folder, missing)) {
    if (entry.path().extension() == extension) found.insert(entry.path());
  }
  return found;
}

std::string scriptList(const std::set<fs::path>& scripts) {
  QVariantList list;
  for (const fs::path& script : scripts) {
    const QString name = QString::fromStdString(script.filename());
    list.append(QVariantMap{{"name", name}, {"type", name.endsWith(".once.js") ? 2 : 1}});
  }
  return platform::PropertyList::write(list, platform::PropertyList::Form::xml).toStdString();
}

std::string makeArchive(const std::set<fs::path>& scripts, int64_t version) {
  const QTemporaryDir temporary;
  if (!temporary.isValid()) throw std::runtime_error("cannot make a temporary folder");
  const fs::path work = temporary.path().toStdString();
  const QJsonObject config{{"version", qint64{version}}, {"frequency", kCheckMinutes}};
  write(work / "config.json", platform::toJson(config).toStdString());
  write(work / "patch.plist", scriptList(scripts));
  QelZip zip;
  bool isWhole = zip.open(work / "package.zip");
  for (const char* const name : {"config.json", "patch.plist"})
    isWhole = isWhole && zip.add(work / name, name);
  for (const fs::path& script : scripts)
    isWhole = isWhole && zip.add(script, "patch/" + script.filename().string());
  const auto archive = isWhole && zip.close() ? base::readFile(work / "package.zip") : std::nullopt;
  if (!archive) throw std::runtime_error("cannot pack the scripts");
  return *archive;
}

base::HttpResponse check(const Web::Context& context, const base::HttpRequest& request) {
  const PatchShelf shelf(context.folder);
  const int64_t installed = numberIn(request.query("hver"));
  const int64_t withdrawn = shelf.withdrawnVersion();
  const int64_t newest = shelf.newestVersion();
  // Phones may have a later one than the cloud knows, when an older copy of it was put back.
  const bool isExpired = installed > 0 && withdrawn > 0 && std::min(installed, newest) <= withdrawn;
  QJsonObject answer{{"r", 0}, {"type", 0}, {"expire", int{isExpired}}};
  if (newest > std::max(installed, withdrawn)) {
    answer["type"] = 1;
    answer["version"] = qint64{newest};
    answer["url"] = QString::fromStdString(context.deployment.text("web.origin") + kPackagePath +
                                           "?version=" + std::to_string(newest));
  }
  return json(answer);
}

base::HttpResponse download(const Web::Context& context, const base::HttpRequest& request) {
  const PatchShelf shelf(context.folder);
  const int64_t version = numberIn(request.query("version"));
  const auto package = base::readFile(shelf.packagePath(version));
  if (!package || version <= shelf.withdrawnVersion()) return {.status = 404};
  return {200, {{"Content-Type", "application/zip"}}, *package};
}

void describePatches(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("patch.url", origin + kCheckPath);
  deployment.setNumber("patch.biz", kBusinessId);
}

void addPatches(Web& web) {
  web.add(kCheckPath, std::bind_front(check, std::cref(web.context())));
  web.add(kPackagePath, std::bind_front(download, std::cref(web.context())));
}

}  // namespace

const WebService kPatches{describePatches, addPatches};

SigningKey PatchShelf::key() const {
  const fs::path path = folder_ / "signing-key";
  if (!fs::exists(path)) write(path, base::random().bytes(SigningKey::kSecretSize));
  const auto key = SigningKey::fromSecret(base::readFile(path).value_or(""));
  if (!key) throw std::runtime_error(path.string() + " is damaged. Restore or remove it.");
  return *key;
}

void PatchShelf::describeKey(base::Deployment& deployment, const SigningKey& key) {
  deployment.setBytes("patch.key", key.publicKey());
}

int64_t PatchShelf::publish(const fs::path& scripts, const SigningKey& key) const {
  const std::set<fs::path> found = filesIn(scripts, ".js");
  if (found.empty()) throw std::runtime_error("there are no scripts in " + scripts.string());
  const int64_t version = nextVersion();
  const std::string package = patch::signPackage(makeArchive(found, version), version, key);
  if (package.size() > patch::kMaxPackageSize) throw std::runtime_error("the package is too large");
  write(packagePath(version), package);
  return version;
}

void PatchShelf::withdraw() const {
  write(folder_ / "withdrawn", std::to_string(nextVersion()));
}

/// The time, so that none comes back that phones know from before an older copy of the cloud was
/// put back.
int64_t PatchShelf::nextVersion() const {
  return std::max({newestVersion() + 1, withdrawnVersion() + 1, base::clock().wallMs() / 1000});
}

int64_t PatchShelf::newestVersion() const {
  int64_t newest = 0;
  for (const fs::path& path : filesIn(folder_, ".zip"))
    newest = std::max(newest, numberIn(path.stem().string()));
  return newest;
}

int64_t PatchShelf::withdrawnVersion() const {
  return numberIn(base::readFile(folder_ / "withdrawn").value_or(""));
}

fs::path PatchShelf::packagePath(int64_t version) const {
  return folder_ / (std::to_string(version) + ".zip");
}

}  // namespace service
