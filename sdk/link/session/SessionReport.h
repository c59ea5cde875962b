#pragma once

#include <string>

#include "sdk/link/core/QelCommandNames.h"
#include "sdk/link/core/QelReports.h"

class QelContext;

/// Completes an event of the session layer with who the user is and hands it to the statistics.
/// Without a login there is nothing to report. `command` names the event among the login's own
/// texts.
void reportSessionEvent(const QelContext& context, std::string QelCommandNames::*command,
                        QelReport report);
/// The same for events that are called alike whatever the login.
void reportSessionEvent(const QelContext& context, const std::string& command, QelReport report);
