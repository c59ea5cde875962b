#include "app/features/settings/Routes.h"

#include "app/features/settings/pages/ZVBackupSettingViewController.h"
#include "app/routes/BackupSettings.h"
#include "app/routes/Routes.h"
#include "platform/ui/pages/Steps.h"

void settings::addRoutes() {
  routes::add<route::BackupSettings>([](ui::ViewController& from, const route::BackupSettings&) {
    ui::push<ZVBackupSettingViewController>(from);
  });
}
