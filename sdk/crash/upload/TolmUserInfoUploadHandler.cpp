#include "sdk/crash/upload/TolmUserInfoUploadHandler.h"

#include "base/Format.h"
#include "base/Log.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/upload/TolmNetRequestQueue.h"
#include "sdk/tagged/Packing.h"

namespace {

const std::string kUploadDayKey = "user_info_uploaed_day";
constexpr double kRetrySeconds = 300;

}  // namespace

const std::shared_ptr<TolmUserInfoUploadHandler>& TolmUserInfoUploadHandler::sharedInstance() {
  return base::shared<TolmUserInfoUploadHandler>();
}

bool TolmUserInfoUploadHandler::checkNeedUpload() const {
  if (isExecuting_) return false;
  const auto strategy = TolmFilePersistHandler::sharedInstance()->loadCommonStrategyFile();
  if (strategy && !strategy->userInfoEnable) {
    tolm::logWarning("strategy closed userinfo upload");
    return false;
  }
  const auto& model = TolmModelBase::getDefualtAnaModel();
  if (model->isVersionChanged() && !hasUploadedInThisRun_) return true;
  if (model->getKey(kUploadDayKey) != TolmDeviceUtil::getDayTimeStr()) return true;
  tolm::logWarning("sdk has already report user info today");
  return false;
}

bool TolmUserInfoUploadHandler::haveUserInfoData() const {
  return checkNeedUpload() && !TolmFilePersistHandler::sharedInstance()->getAllDatas().empty();
}

std::optional<tolm::UserInfoPackage> TolmUserInfoUploadHandler::getStartUploadData() {
  if (isExecuting_) {
    tolm::logWarning("init userinfo upload  executing, will retrun");
    return std::nullopt;
  }
  const auto& model = TolmModelBase::getDefualtAnaModel();
  tolm::UserInfoPackage package{
      .type = static_cast<int8_t>(std::exchange(hasBuiltOnce_, true) ? 2 : 1),
      .proceName = model->processName,
      .deviceId = model->identity().openudid,
      .summaryInfos = TolmFilePersistHandler::sharedInstance()->getAllDatas(),
      .valueMap = model->deviceValues()};
  if (package.summaryInfos.empty()) return std::nullopt;
  isExecuting_ = true;
  return package;
}

void TolmUserInfoUploadHandler::startUserInfoUpload() {
  if (retry_) tolm::queue().cancel(std::exchange(retry_, {}));
  const auto package = getStartUploadData();
  if (!package) return;
  TolmNetRequestQueue::defaultQueue()->addOneRequest(
      {TolmModelBase::getDefualtAnaModel()->makeRequest(tolm::kUserInfo, qelkel::pack(*package)),
       [package](const auto& response, const auto& error) {
         tolm::queue().async([=] { sharedInstance()->finish(*package, response, error); });
       }});
}

void TolmUserInfoUploadHandler::finish(const tolm::UserInfoPackage& package,
                                       const std::optional<tolm::ResponsePkg>& response,
                                       const platform::Error& error) {
  if (response && response->result == 0) {
    tolm::logInfo(base::format(" UserInfoUploadHandler success finish request with %zu records ",
                               package.summaryInfos.size()));
    return cleanUserInfoData(&package);
  }
  tolm::logError(response
                     ? base::format(" UserInfoUploadHandler failed with  error result code %i ",
                                    response->result)
                     : "TolmUserInfoUploadHandler failed with eror " + error.text.toStdString());
  cleanUserInfoData(nullptr);
  retry_ = tolm::queue().after(kRetrySeconds, [] {
    tolm::logInfo("restart userinfo upload after 300s");
    sharedInstance()->startUserInfoUpload();
  });
}

void TolmUserInfoUploadHandler::cleanUserInfoData(const tolm::UserInfoPackage* arrived) {
  isExecuting_ = false;
  if (!arrived) return;
  tolm::logInfo(
      base::format("UserInfoUploadHandler clean  %zu records ", arrived->summaryInfos.size()));
  TolmFilePersistHandler::sharedInstance()->deleteDatas(arrived->summaryInfos);
  TolmModelBase::getDefualtAnaModel()->setKey(kUploadDayKey, TolmDeviceUtil::getDayTimeStr());
  hasUploadedInThisRun_ = true;
}
