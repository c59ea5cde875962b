#include "app/views/ViewServices.h"

#include "base/Process.h"

void ViewServices::set(ViewServices services) {
  *base::shared<ViewServices>() = std::move(services);
}
const ViewServices& ViewServices::current() {
  return *base::shared<ViewServices>();
}
