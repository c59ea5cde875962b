#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <limits>

#include "base/Files.h"
#include "platform/foundation/records/Json.h"
#include "sdk/link/wire/AdBanner.h"
#include "sdk/tagged/UniAttribute.h"
#include "service/access/AccessServer.h"
#include "service/common/ReportFolder.h"
#include "service/web/Services.h"

namespace service {
namespace {

using namespace NS_MOBILE_AD_BANNER;

constexpr char kPicturePath[] = "/operations/";

class Operations {
 public:
  explicit Operations(const Web::Context& context)
      : folder_(context.folder / "operations"),
        origin_(context.deployment.text("operations.origin")),
        reports_(context.folder / "reports" / "splash") {}

  base::HttpResponse strategy(const base::HttpRequest& request) const {
    const std::string board = request.query("board_id");
    const QJsonObject content{{"items", json(board + ".json").array()}};
    const QJsonObject body{{"data", QJsonObject{{QString::fromStdString(board), content}}}};
    return {.body = "datapack(" + platform::toJson(body).toStdString() + ");"};
  }

  base::HttpResponse picture(const base::HttpRequest& request) const {
    const auto bytes = read(request.path().substr(std::string_view(kPicturePath).size()));
    if (!bytes) return {.status = 404};
    return {.body = *bytes};
  }

  /// A damaged request gets an empty response.
  std::string loadStartScreen(uint64_t user, const std::string& data) {
    qelgask::UniAttribute attributes;
    LoadFlashScreenReq request;
    try {
      attributes.decode(data);
      attributes.get(kAttribute, request);
    } catch (const std::exception&) {
      return {};
    }
    if (!request.reports.empty()) keep(user, request.reports.front());

    LoadFlashScreenRsp response;
    const QJsonObject splash = json("splash.json").object();
    if (!splash.isEmpty()) response.units.push_back(unitOf(splash));
    attributes = {};
    attributes.put(kAttribute, response);
    return attributes.encode();
  }

 private:
  /// The name is untrusted.
  std::optional<std::string> read(const std::string& name) const {
    if (name.find('/') != std::string::npos) return std::nullopt;
    return base::readFile(folder_ / name);
  }

  QJsonDocument json(const std::string& name) const {
    return QJsonDocument::fromJson(QByteArray::fromStdString(read(name).value_or("")));
  }

  FlashScreenUnit unitOf(const QJsonObject& splash) const {
    return {.id = splash["id"].toString().toStdString(),
            .startTime = splash["start"].toInteger(),
            .endTime = splash["end"].toInteger(std::numeric_limits<uint32_t>::max()),
            .pictureUrl = origin_ + kPicturePath + splash["picture"].toString().toStdString(),
            .targetUrl = splash["link"].toString().toStdString(),
            .showDurationInMs = splash["milliseconds"].toInt()};
  }

  void keep(uint64_t user, const FlashScreenRptUnit& report) {
    reports_.keep(std::to_string(user) + ".txt",
                  report.id + ": shown " + std::to_string(report.showCount) + ", tapped " +
                      std::to_string(report.clickCount) + ", skipped " +
                      std::to_string(report.shutCount) + "\n");
  }

  const std::filesystem::path folder_;
  const std::string origin_;
  ReportFolder reports_;
};

void describeOperations(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("operations.origin", origin);
}

void addOperations(Web& web) {
  const auto operations = std::make_shared<Operations>(web.context());
  for (const char* path : {"/fcg-bin/fcg_get_multiple_strategy", "/fcg-bin/fcg_get_strategy"}) {
    web.add(path, std::bind_front(&Operations::strategy, operations));
  }
  web.add(kPicturePath, std::bind_front(&Operations::picture, operations));
  web.context().access.addService(kCommand,
                                  std::bind_front(&Operations::loadStartScreen, operations));
}

}  // namespace

const WebService kOperations{describeOperations, addOperations};

}  // namespace service
