#pragma once

#include <QStringList>

#include "app/features/settings/debug/MenuPage.h"

/// Lists the daily logs, today's first, and mails the chosen one to the user. Main thread.
class TZLogSelectionController final : public settings::MenuPage {
 public:
  TZLogSelectionController();

  void viewDidLoad() override;

 private:
  std::vector<Entry> menus() override;
  void didSendEmail();

  const QStringList logFiles_;
  QString chosen_;
};
