#include "app/features/notes/SaveQuestion.h"

#include "platform/ui/pages/Alert.h"

void askWhetherToSave(ui::ViewController& page, const QString& question,
                      std::function<void(bool saves)> answer) {
  const auto alert = ui::Alert::make(question);
  // Not the cancel button: the escape key, which leads here, must not also discard the text.
  alert->addButton("否", ui::AlertButton::normal, [answer] { answer(false); });
  alert->addButton("是", ui::AlertButton::normal, [answer] { answer(true); });
  alert->show(&page);
}
