#include "sdk/link/session/SessionReport.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"

void reportSessionEvent(const QelContext& context, std::string QelCommandNames::*command,
                        QelReport report) {
  const auto login = context.login();
  if (login) reportSessionEvent(context, login->commandNames().*command, std::move(report));
}

void reportSessionEvent(const QelContext& context, const std::string& command, QelReport report) {
  const auto login = context.login();
  if (!login || !context.statisticsReportManager) return;
  report.cmd = command;
  report.wid = login->getWid();
  report.uin = report.wid;
  report.uid = login->getUid();
  context.statisticsReportManager->reportData(report);
}
