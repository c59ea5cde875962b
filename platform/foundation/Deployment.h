#pragma once

#include <memory>

#include "base/Deployment.h"

namespace platform {

/// The hosts, keys and product numbers of the cloud that this phone belongs to. Empty until set.
/// Any thread.
std::shared_ptr<const base::Deployment> deployment();
/// First thing at start. Each simulated program has its own.
void setDeployment(base::Deployment settings);

}  // namespace platform
