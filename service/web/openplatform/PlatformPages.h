#pragma once

#include "service/web/Web.h"

namespace service::openplatform {

/// The pages that share and sign in. They read their parameters by script, as text.
void addPages(Web& web);

}  // namespace service::openplatform
