#include "app/features/settings/Routes.h"

#include "app/features/settings/PageSupport.h"
#include "app/features/settings/pages/ZVBackupSettingViewController.h"
#include "app/routes/BackupSettings.h"
#include "app/routes/Routes.h"

void settings::addRoutes() {
  routes::add<route::BackupSettings>([](ui::ViewController& from, const route::BackupSettings&) {
    push<ZVBackupSettingViewController>(from);
  });
}
