#include "app/shell/launch/ScreenHooks.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/services/account/reports/CrashReportHelper.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"

namespace {

int64_t nowUs() {
  return base::clock().monotonicUs();
}

QString controllerName(const ui::ViewController& page) {
  return QString::fromStdString(page.className());
}

/// No button counts as pressed: button 0 of an update alert would start the update.
void closeAlerts(const platform::Notification&) {
  const auto alerts = ui::Alert::open();
  std::for_each(alerts.rbegin(), alerts.rend(), [](const auto& alert) { alert->close(false); });
}

}  // namespace

void ScreenHooks::install(Reporter reporter) {
  ui::ViewController::setWatcher(std::make_shared<ScreenHooks>(std::move(reporter)));
}

ScreenHooks::ScreenHooks(Reporter reporter) : reporter_(std::move(reporter)) {
  observer_.observe(kZVWillOpenUrlPage, closeAlerts);
}

void ScreenHooks::willLoad(ui::ViewController& page) {
  times_[page].viewLoadBegin = nowUs();
}

void ScreenHooks::didLoad(ui::ViewController& page) {
  Times& times = times_[page];
  times.loadTime = nowUs() - times.viewLoadBegin;
}

void ScreenHooks::willAppear(ui::ViewController& page) {
  times_[page].viewAppearBegin = nowUs();
  const QString name = controllerName(page);
  platform::logInfo(kModuleUI, name + " viewWillAppear");
  CrashReportHelper::shareInstance()->setControllerName(name);
}

void ScreenHooks::didAppear(ui::ViewController& page) {
  Times& times = times_[page];
  const auto loadTime = std::exchange(times.loadTime, std::nullopt);
  if (!loadTime || dynamic_cast<ui::NavigationController*>(&page)) return;
  const int64_t appearTime = nowUs() - times.viewAppearBegin;
  const qlonglong elapse = (*loadTime + appearTime) / 1000;
  const QString name = controllerName(page);
  reporter_(
      name, elapse,
      {{"loadTime", qlonglong{*loadTime / 1000}}, {"appearTime", qlonglong{appearTime / 1000}}});
  platform::logInfo(kModuleNone,
                    QString("AnalyticsReport: controller = %1, elapse = %2").arg(name).arg(elapse));
}

void ScreenHooks::didDisappear(ui::ViewController& page) {
  platform::logInfo(kModuleUI, controllerName(page) + " viewDidDisappear");
  platform::NotificationCenter::shared()->post(kPageDidDisappear);
}
