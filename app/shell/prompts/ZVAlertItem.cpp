#include "app/shell/prompts/ZVAlertItem.h"

#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "platform/ui/view/Screen.h"

void ZVAlertItem::reportAndOpen(const QString& url, std::optional<int64_t> statCode) {
  if (statCode) reportTouch(*statCode);
  const ui::Window* const window = ui::Screen::main().keyWindow();
  const ui::PagePtr root = window ? window->rootController() : nullptr;
  if (root && !url.isEmpty()) routes::open(*root, route::Link{url});
}

std::optional<ZVAlertItem> ZVAlertItem::itemWithDictionary(const QVariantMap& dictionary) {
  if (dictionary.isEmpty()) return std::nullopt;
  ZVAlertItem item{dictionary.value("title").toString(), reportAndOpen,
                   dictionary.value("url").toString()};
  if (const QVariant code = dictionary.value("statcode"); !code.isNull())
    item.statCode = code.toLongLong();
  return item;
}

std::shared_ptr<ui::Alert> alertWithItems(const QString& title, const QString& message,
                                          const std::optional<ZVAlertItem>& cancelItem,
                                          const std::vector<ZVAlertItem>& otherItems) {
  const auto alert = ui::Alert::make(title, message);
  if (cancelItem) addButtonItem(*alert, *cancelItem, ui::AlertButton::cancel);
  for (const ZVAlertItem& item : otherItems) addButtonItem(*alert, item);
  return alert;
}

int addButtonItem(ui::Alert& alert, const ZVAlertItem& item, ui::AlertButton kind) {
  return alert.addButton(item.title, kind, [item] {
    if (item.action) item.action(item.url, item.statCode);
  });
}
