#pragma once

#include <QString>
#include <memory>

#include "base/Deployment.h"

namespace platform {

/// The hosts, keys and product numbers of the cloud that this phone belongs to. Empty until set.
/// Any thread.
std::shared_ptr<const base::Deployment> deployment();
/// An address or a name of it; empty when it has none.
QString deploymentText(std::string_view name);
/// First thing at start. Each simulated program has its own.
void setDeployment(base::Deployment settings);

}  // namespace platform
