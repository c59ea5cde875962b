#pragma once

#include "service/web/Web.h"

namespace service::openplatform {

/// The pages that share and sign in. They read their parameters by script, as text.
void addPages(Web& web);
/// Title and text are HTML.
void addNoticePage(Web& web, const std::string& path, const std::string& title,
                   const std::string& text);

}  // namespace service::openplatform
