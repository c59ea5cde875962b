#pragma once

#include <string>

#include "base/Deployment.h"

namespace journey {

/// Asks the running cloud for what its control interface offers, such as "authorise?user=700100".
/// Gives the answer's text; throws std::runtime_error when there is none.
std::string askControl(const base::Deployment& deployment, const std::string& question);

}  // namespace journey
