#pragma once

#include "service/web/Web.h"

namespace service {

/// The web page that the sample account has clipped; its address is the setting "sample.article".
extern const WebService kSampleArticle;

}  // namespace service
