#include "app/services/notices/ZVAdvenoEngine.h"

#include <QJsonDocument>

#include "app/common/device/DeviceEx.h"
#include "app/services/account/ZVUserManager.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/net/HttpClient.h"

using platform::Error;

namespace {

constexpr char kRatingBoard[] = "2491";

QString urlEncodedKeyValue(const QVariantMap& params) {
  QStringList pairs;
  for (auto pair = params.begin(); pair != params.end(); ++pair) {
    pairs << platform::percentEncoded(pair.key()) + '=' +
                 platform::percentEncoded(pair.value().toString());
  }
  return pairs.join('&');
}

QString environment() {
  return QStringLiteral("os|%1,appver|%2,netenv|conn_4G")
      .arg(device::isIPad() ? "ipad" : "ios",
           platform::Bundle::main()->text("CFBundleShortVersionString"));
}

template <class Model>
void fetchModels(const QString& board,
                 ZVAdvenoEngine::Completion<QList<std::shared_ptr<Model>>> completion) {
  if (!completion) return;
  ZVAdvenoEngine::getStrategyWithBoardID(board,
                                         [completion](const Error& error, const QJsonArray& items) {
                                           QList<std::shared_ptr<Model>> models;
                                           for (const QJsonValue& item : items) {
                                             models << std::make_shared<Model>();
                                             models.last()->initWithInfo(item.toObject());
                                           }
                                           completion(error, models);
                                         });
}

}  // namespace

void ZVAdvenoEngine::getRatingStrategy(Completion<RatingModels> completion) {
  fetchModels<ZVRatingPolicyModel>(kRatingBoard, std::move(completion));
}

void ZVAdvenoEngine::getSplashStrategy(Completion<SplashModels> completion) {
  fetchModels<ZVSplashPolicyModel>(QString::number(ZVSplashPolicyModel::kBoard),
                                   std::move(completion));
}

void ZVAdvenoEngine::getStrategyWithBoardID(const QString& board,
                                            Completion<QJsonArray> completion) {
  if (!completion) return;
  QVariantMap params{
      {"board_id", board}, {"need_cnt", 5}, {"callback", "datapack"}, {"ext_env", environment()}};
  if (const auto& users = ZVUserManager::sharedInstance(); users->user()) {
    params.insert("uin", static_cast<qlonglong>(users->uin()));
  }
  getStrategyWithParams(params, true,
                        [board, completion](const Error& error, const QJsonValue& value) {
                          completion(error, value["data"][board]["items"].toArray());
                        });
}

void ZVAdvenoEngine::getStrategyWithParams(const QVariantMap& params, bool multiple,
                                           Completion<QJsonValue> completion) {
  if (!completion) return;
  if (params.isEmpty()) {
    return platform::Queue::main().async(
        [completion] { completion(errorWithText("参数不全"), {}); });
  }
  const QString url = platform::deploymentText("operations.origin") + "/fcg-bin/" +
                      (multiple ? "fcg_get_multiple_strategy" : "fcg_get_strategy") + '?' +
                      urlEncodedKeyValue(params);
  platform::HttpClient().fetch(
      {.url = url},
      [completion](const platform::HttpResponse& response, const Error& failure) {
        if (failure) return completion(failure, {});
        const auto [error, value] = unwrap(response.body);
        completion(error, value);
      },
      platform::Queue::main());
}

std::pair<Error, QJsonValue> ZVAdvenoEngine::unwrap(const QByteArray& body) {
  const QByteArray head = "datapack(";
  const QByteArray tail = ");";
  const QByteArray text = body.trimmed();
  if (!text.startsWith(head) || !text.endsWith(tail)) return {errorWithText("格式不符合预期"), {}};

  QJsonParseError problem;
  const auto document =
      QJsonDocument::fromJson(text.mid(head.size()).chopped(tail.size()), &problem);
  if (document.isNull()) return {Error{"JSON", problem.error, problem.errorString()}, {}};
  return {Error(),
          document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object())};
}
