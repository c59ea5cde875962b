#include "app/services/account/ZVUserManager.h"
#include "app/services/notices/ZVAdvenoEngine.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/facade/ZelvarSDKContext.h"
#include "sdk/link/wire/AdBanner.h"
#include "sdk/tagged/UniAttribute.h"

using namespace NS_MOBILE_AD_BANNER;
using platform::Error;

namespace {

QByteArray encodeRequest(const ZVSplashPolicyStat* report) {
  LoadFlashScreenReq request{.boardId = ZVSplashPolicyModel::kBoard};
  if (report) {
    request.reports.push_back({.id = report->spId.toStdString(),
                               .showCount = static_cast<uint32_t>(report->showCount),
                               .clickCount = static_cast<uint32_t>(report->clickCount),
                               .shutCount = static_cast<uint32_t>(report->shutCount)});
  }
  qelgask::UniAttribute attributes;
  attributes.put(kAttribute, request);
  attributes.put("hostuin", ZVUserManager::sharedInstance()->uin());
  return QByteArray::fromStdString(attributes.encode());
}

/// Null for bytes that are no UTF-8.
QString textOf(const std::string& bytes) {
  const QByteArrayView view(bytes);
  return view.isValidUtf8() ? QString::fromUtf8(view) : QString();
}

std::shared_ptr<ZVSplashPolicyModel> modelOf(const FlashScreenUnit& unit) {
  auto model = std::make_shared<ZVSplashPolicyModel>();
  model->adInfo = textOf(unit.id);
  model->iShowCount = static_cast<int32_t>(unit.showCount);
  model->iClickCount = static_cast<int32_t>(unit.clickCount);
  model->startTime = static_cast<uint32_t>(unit.startTime);
  model->endTime = static_cast<uint32_t>(unit.endTime);
  model->serverUrl = textOf(unit.pictureUrl);
  model->targetUrl = textOf(unit.targetUrl);
  model->showDurationInMs = unit.showDurationInMs;
  return model;
}

std::optional<ZVAdvenoEngine::SplashModels> decodeResponse(const QByteArray& bytes) {
  LoadFlashScreenRsp response;
  try {
    qelgask::UniAttribute attributes;
    attributes.decode(bytes.toStdString());
    attributes.get(kAttribute, response);
  } catch (const std::exception&) {
    return std::nullopt;
  }
  ZVAdvenoEngine::SplashModels models;
  for (const FlashScreenUnit& unit : response.units) models << modelOf(unit);
  return models;
}

}  // namespace

void ZVAdvenoEngine::getSplashPolicyWithReportData(const ZVSplashPolicyStat* report,
                                                   Completion<SplashModels> completion) {
  const auto context = base::shared<ZelvarSDK>()->context();
  if (!completion || !context) return;
  context->sendRequest(encodeRequest(report), kCommand,
                       [completion](const QByteArray& bytes, const Error& error) {
                         platform::Queue::main().async([completion, bytes, error] {
                           if (error) return completion(error, {});
                           const auto models = decodeResponse(bytes);
                           if (!models) return completion(errorWithText("解包失败"), {});
                           completion({}, *models);
                         });
                       });
}
