#include "sdk/crash/upload/TolmStrategyQueryHandler.h"

#include "base/Clock.h"
#include "sdk/crash/TolmCrashModule.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/upload/TolmNetRequestQueue.h"
#include "sdk/crash/upload/TolmUserInfoUploadHandler.h"
#include "sdk/tagged/Packing.h"

const std::shared_ptr<TolmStrategyQueryHandler>& TolmStrategyQueryHandler::sharedInstance() {
  return base::shared<TolmStrategyQueryHandler>();
}

void TolmStrategyQueryHandler::checkStrategyQuery() {
  if (base::clock().wallSeconds() - lastAnswerSeconds_ >= intervalSeconds_) startStrategyQuery();
}

void TolmStrategyQueryHandler::startStrategyQuery() {
  const auto& model = TolmModelBase::getDefualtAnaModel();
  const auto& userInfo = TolmUserInfoUploadHandler::sharedInstance();
  const auto carried = userInfo->haveUserInfoData() ? userInfo->getStartUploadData() : std::nullopt;
  const auto finish = [model, userInfo, carried](const std::optional<tolm::ResponsePkg>& response) {
    const bool succeeded = response && response->result == 0;
    if (carried) userInfo->cleanUserInfoData(succeeded ? &*carried : nullptr);
    if (!succeeded) return;
    sharedInstance()->lastAnswerSeconds_ = base::clock().wallSeconds();
    const auto& module = TolmCrashModule::sharedInstance();
    module->processStrategy(*response);
    if (!carried) module->checkAndUploadUserInfo();
    model->setKey("last_st_time", TolmDeviceUtil::getDayTimeStr());
  };
  TolmNetRequestQueue::defaultQueue()->addOneRequest(
      {carried ? model->makeRequest(tolm::kStrategyQueryWithUserInfo, qelkel::pack(*carried))
               : model->makeRequest(tolm::kStrategyQuery, {}),
       [finish](const auto& response, const auto&) {
         tolm::queue().async([=] { finish(response); });
       }});
}
