#include "app/shell/patches/OpenClasses.h"

void shell::openClassesToPatches() {
  openViews();
  openServices();
  openScreens();
}
