#pragma once

#include <memory>

#include "base/Deployment.h"
#include "sdk/link/config/AppInfo.h"
#include "sdk/link/core/QelLoginTypes.h"

class QelContext;
class QelDataSource;
class QelLoginManager;

/// Makes and starts the task and every manager of a context. Connects nothing yet.
void initWithDataSource(QelContext& context, std::shared_ptr<QelDataSource> dataSource,
                        const AppInfo& appInfo, const base::Deployment& deployment);

/// The manager of one kind of login, ready for use.
std::shared_ptr<QelLoginManager> makeLoginManager(QelContext& context, QelLoginType type);
