#pragma once

#include <QVariantMap>

#include "platform/ui/pages/Alert.h"

/// A button of an alert, with what it does. Main thread.
struct ZVAlertItem {
  using Action = std::function<void(const QString& url, std::optional<int64_t> statCode)>;

  QString title;
  Action action = {};
  QString url = {};
  std::optional<int64_t> statCode = {};

  /// An action: reports the code and opens the link, where there are any.
  static void reportAndOpen(const QString& url, std::optional<int64_t> statCode);
  /// From the keys "title", "url" and "statcode" of server content; nullopt when it is empty. The
  /// action is reportAndOpen().
  static std::optional<ZVAlertItem> itemWithDictionary(const QVariantMap& dictionary);
};

/// Not yet shown. The cancel item is button 0, the others follow in their order.
std::shared_ptr<ui::Alert> alertWithItems(const QString& title, const QString& message,
                                          const std::optional<ZVAlertItem>& cancelItem,
                                          const std::vector<ZVAlertItem>& otherItems);
/// Returns the index of the new button.
int addButtonItem(ui::Alert& alert, const ZVAlertItem& item,
                  ui::AlertButton kind = ui::AlertButton::normal);
