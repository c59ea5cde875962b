#include "sdk/chatapp/analytics/YELKGXOEvent.h"

#include <QJsonArray>

#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/chatapp/analytics/YELKGXOConfig.h"
#include "sdk/chatapp/analytics/YELKGXODataConfigHolder.h"
#include "sdk/chatapp/analytics/YELKGXOHelper.h"

namespace {

constexpr int kMostErrorLines = 100;
constexpr int kSystemNumber = 2;

using Texts = std::initializer_list<std::pair<const char*, QString>>;

/// Leaves out those that are not set.
QJsonObject with(QJsonObject object, Texts texts) {
  for (const auto& [key, text] : texts) {
    if (!text.isNull()) object[key] = text;
  }
  return object;
}

QString firstSet(const QString& first, const QString& second) {
  return first.isNull() ? second : first;
}

QString connection() {
  const auto status = platform::NetworkFacts::current().status;
  if (status == platform::NetworkFacts::none) return {};
  return status == platform::NetworkFacts::wifi ? "WIFI" : "CellNetwork";
}

/// Gives the members that each kind has of its own.
struct Encoder {
  const YELKGXOConfig& config;
  const YELKGXOEnv& env;

  QJsonObject environment() const {
    return with({{"os", kSystemNumber}}, {{"pl", env.platform},
                                          {"tz", env.timezone},
                                          {"ov", env.os_version},
                                          {"av", env.app_version},
                                          {"sv", env.sdk_version},
                                          {"lg", env.language},
                                          {"sr", env.resolution},
                                          {"op", env.mccmnc},
                                          {"md", env.devicename},
                                          {"mf", env.modulename},
                                          {"ch", config.channel},
                                          {"cn", connection()}});
  }

  QJsonObject operator()(const YELKGXOPageView& view) const {
    return with({{"du", qint64(view.duration)}},
                {{"pi", view.page}, {"rf", view.refer == view.page ? "-" : view.refer}});
  }

  QJsonObject operator()(const YELKGXOSessionEnv&) const {
    QJsonObject object{{"ev", with(environment(), {{"wf", YELKGXOHelper::fetchSSIDInfo()}})},
                       {"cfg", YELKGXODataConfigHolder::getInstance()->encode()}};
    if (env.jailbroken) object["jb"] = 1;
    return object;
  }

  QJsonObject operator()(const YELKGXOErrorEvent& error) const {
    QJsonObject details = with(environment(), {{"cui", config.customerUserID},
                                               {"ui", env.deviceid},
                                               {"kx", firstSet(config.kx, config.account)},
                                               {"pcn", error.processName}});
    for (const auto& [key, bytes] :
         Texts{{"fram", error.availableMemory}, {"from", error.freeDiskSpace}}) {
      if (!bytes.isNull()) details[key] = qint64(platform::integerValue(bytes));
    }
    return {{"er", error.error.section('\n', 0, kMostErrorLines - 1)},
            {"ea", qint64(error.attr)},
            {"errkv", QString::fromUtf8(platform::toJson(details))}};
  }

  QJsonObject operator()(const YELKGXOCustomEvent& custom) const {
    QJsonObject object{{"ei", custom.eventID}};
    if (custom.args) object["ar"] = QJsonArray::fromStringList(*custom.args);
    if (custom.kvs) {
      QJsonObject props;
      for (const auto& [key, value] : custom.kvs->asKeyValueRange()) props[key] = value;
      object["kv"] = props;
    }
    if (custom.duration != 0) object["du"] = qint64(custom.duration);
    return object;
  }

  QJsonObject operator()(const YELKGXOAdditionEvent&) const {
    return with({}, {{"kx", config.kx}});
  }

  QJsonObject operator()(const YELKGXOAccountEvent&) const {
    const QJsonObject account =
        with({{"t", config.accountType}}, {{"a", config.account}, {"e", config.accountExt}});
    return with({{"acc", account}}, {{"kx", config.account}});
  }

  QJsonObject operator()(const YELKGXOMonitorStatEvent& event) const {
    const YELKGXOAppMonitorStat& stat = event.stat;
    return with({{"rq", qint64(stat.requestPackageSize)},
                 {"rp", qint64(stat.responsePackageSize)},
                 {"tm", static_cast<int32_t>(stat.consumedMilliseconds)},
                 {"rc", stat.returnCode},
                 {"sp", qint64(std::max(stat.sampling, 1u))},
                 {"rt", stat.resultType}},
                {{"na", stat.interface}, {"op", env.mccmnc}, {"cn", connection()}});
  }

  QJsonObject operator()(const YELKGXOGameUserEvent& user) const {
    return with({}, {{"gid", user.uid}, {"wod", user.world}, {"lev", user.level}});
  }

  QJsonObject operator()(const YELKGXOTestSpeedEvent& test) const {
    return with({}, {{"sp", test.sp}, {"op", test.op}, {"cn", test.cn}});
  }
};

}  // namespace

int YELKGXOEvent::getType() const {
  return std::visit([](const auto& each) { return each.kType; }, kind);
}

QString YELKGXOEvent::toJsonString(int64_t sequenceNumber) const {
  YELKGXOHelper& helper = *YELKGXOHelper::getInstance();
  const auto config = YELKGXOConfig::current();
  const YELKGXOEnv& env = helper.getEnv();

  QJsonObject object = with(std::visit(Encoder{*config, env}, kind),
                            {{"mc", helper.getMacAddress()},
                             {"cui", config->customerUserID},
                             {"cav", config->customerAppVersion},
                             {"ui", env.deviceid},
                             {"ifa", config->ifa},
                             {"mid", firstSet(config->pushDeviceToken, "none")},
                             {"ifv", env.ifv},
                             {"ky", firstSet(options.appkey, config->appkey)}});
  if (getType() != YELKGXOSessionEnv::kType) {
    object =
        with(object, {{"sv", env.sdk_version}, {"ch", config->channel}, {"av", env.app_version}});
  }
  object["ts"] = qint64(ts);
  object["si"] = qint64(sid);
  object["idx"] = qint64(sequenceNumber);
  object["ut"] = helper.getUser().value_or(YELKGXOUser()).userType;
  object["et"] = getType();
  return QString::fromUtf8(platform::toJson(object));
}
