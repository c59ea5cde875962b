#include "app/services/notices/ZVSplashPolicy.h"

#include "app/services/notices/PictureFile.h"

using platform::field;
using platform::RecordTable;

const RecordTable& ZVSplashPolicyStat::fields() {
  using Self = ZVSplashPolicyStat;
  static const auto table = RecordTable::of<Self>(
      "ZVSplashPolicyStat", nullptr,
      {field<&Self::spId>("spId"), field<&Self::showCount>("showCount"),
       field<&Self::clickCount>("clickCount"), field<&Self::shutCount>("shutCount")});
  return table;
}

const RecordTable& ZVSplashPolicy::fields() {
  using Self = ZVSplashPolicy;
  static const auto table =
      RecordTable::of<Self>("ZVSplashPolicy", nullptr,
                            {field<&Self::policyItem_>("policyitem"),
                             field<&Self::splashPolicyStat_>("splashPolicyStat")});
  return table;
}

const ZVSplashScreenInfo& ZVSplashPolicy::policyItem() const {
  static const ZVSplashScreenInfo none{};
  return policyItem_ ? *policyItem_ : none;
}

ZVSplashPolicyStat& ZVSplashPolicy::splashPolicyStat() {
  if (!splashPolicyStat_) {
    splashPolicyStat_ = std::make_shared<ZVSplashPolicyStat>();
    splashPolicyStat_->spId = policyItem().infoId();
  }
  return *splashPolicyStat_;
}

bool ZVSplashPolicy::sameWithSplashPolicy(const ZVSplashPolicy& other) const {
  const ZVSplashScreenInfo& ours = policyItem();
  const ZVSplashScreenInfo& theirs = other.policyItem();
  return ours.startTime == theirs.startTime && ours.endTime == theirs.endTime &&
         ours.serverUrl.compare(theirs.serverUrl, Qt::CaseInsensitive) == 0 &&
         ours.showDurationInMs == theirs.showDurationInMs && !ours.targetUrl.isNull() &&
         !theirs.targetUrl.isNull() && ours.targetUrl == theirs.targetUrl;
}

ui::Image ZVSplashPolicy::splashImage() const {
  return notices::pictureAt(policyItem().localPath());
}
