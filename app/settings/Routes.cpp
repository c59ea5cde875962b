#include "app/settings/Routes.h"

#include "app/routes/BackupSettings.h"
#include "app/routes/Routes.h"
#include "app/settings/PageSupport.h"
#include "app/settings/pages/ZVBackupSettingViewController.h"

void settings::addRoutes() {
  routes::add<route::BackupSettings>([](ui::ViewController& from, const route::BackupSettings&) {
    push<ZVBackupSettingViewController>(from);
  });
}
