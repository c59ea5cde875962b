#pragma once

#include <QStringList>

#include "app/features/settings/debug/DebugPage.h"

/// Lists the daily logs, today's first, and mails the chosen one to the user. Main thread.
class TZLogSelectionController final : public settings::DebugPage {
 public:
  TZLogSelectionController();

  void viewDidLoad() override;

 private:
  std::vector<Entry> menus() override;
  void didSendEmail();

  const QStringList logFiles_;
  QString chosen_;
};
